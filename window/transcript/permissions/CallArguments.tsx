/*
 * Lists the arguments of a call that the caller hasn't named as told, so the rest can still be
 * read before consent.
 */
import { isRecord } from "../../../contract";
import { LongText, showHidden } from "../../kit";
import styles from "./PermissionContent.module.css";

const textOf = (value: unknown): string =>
  showHidden(typeof value === "string" ? value : JSON.stringify(value, null, 2));

/** The full arguments of a call, without the values in `told`, which are shown elsewhere. */
export function CallArguments({ args, told = [] }: { args: unknown; told?: readonly unknown[] }) {
  // A copy, because each told value is used up once it hides an argument: with "a" told once, `{
  // x: "a", y: "a" }` still lists y. Objects match only by identity.
  const left = [...told];
  const isTold = (value: unknown) => {
    const place = left.indexOf(value);
    if (place >= 0) left.splice(place, 1);
    return place >= 0;
  };
  const shown = isRecord(args) ? Object.entries(args).filter(([, value]) => !isTold(value)) : [];
  return (
    shown.length > 0 && (
      <dl className={styles.arguments}>
        {shown.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>
              <LongText>{textOf(value)}</LongText>
            </dd>
          </div>
        ))}
      </dl>
    )
  );
}
