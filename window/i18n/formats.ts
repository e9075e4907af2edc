import { i18n } from "./i18n";

/** The usable part of a language tag: on some Linux systems, Chromium reports "en-US@posix". */
const LANGUAGE_AND_REGION = /^[a-z]+(-([A-Z]{2}|\d{3}))?\b/;

/** The browser's region, if the browser uses the shown language. British and American dates differ, for example. */
function region(): string {
  const tags = globalThis.navigator?.languages?.map((tag) => LANGUAGE_AND_REGION.exec(tag)?.[0]);
  return tags?.find((tag) => tag?.split("-")[0] === i18n.language) ?? i18n.language;
}

/** Creating a format is much slower than using it, and a list can contain hundreds of dates. */
const formats = new Map<string, Intl.DateTimeFormat | Intl.NumberFormat>();

function kept<Format extends Intl.DateTimeFormat | Intl.NumberFormat>(
  Kind: new (locale: string, options: object) => Format,
  options: object,
): Format {
  const locale = region();
  const key = `${Kind.name} ${locale} ${JSON.stringify(options)}`;
  const format = (formats.get(key) as Format | undefined) ?? new Kind(locale, options);
  formats.set(key, format);
  return format;
}

const DATE = { year: "numeric", month: "numeric", day: "numeric" } as const;
const TIME = { hour: "numeric", minute: "numeric", second: "numeric" } as const;

export const formatDate = (at: Date | number, options: Intl.DateTimeFormatOptions = DATE): string =>
  kept(Intl.DateTimeFormat, options).format(at);

export const formatTime = (at: Date | number): string => formatDate(at, TIME);

export const formatDateTime = (at: Date | number): string => formatDate(at, { ...DATE, ...TIME });

export const formatNumber = (value: number, options: Intl.NumberFormatOptions = {}): string =>
  kept(Intl.NumberFormat, options).format(value);

/** Formats a number with a fixed number of decimals and without thousands separators. */
export const formatDecimal = (value: number, decimals: number): string =>
  formatNumber(value, {
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
    useGrouping: false,
  });
