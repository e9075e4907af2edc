export const copyText = (text: string): Promise<void> =>
  (window.hostAPI?.clipboard ?? navigator.clipboard).writeText(text);
