/** Renders only bold and code, because spoken text has no other markdown. */
export const SpokenText = ({ text }: { text: string }) =>
  text.split(/(\*\*[^*\n]+\*\*|`[^`\n]+`)/).map((piece, at) => {
    const key = `${at}`;
    if (at % 2 === 0) return piece;
    return piece[0] === "`" ? (
      <code key={key}>{piece.slice(1, -1)}</code>
    ) : (
      <b key={key}>{piece.slice(2, -2)}</b>
    );
  });
