/** Speech has no layout: bold and code are all of markdown that it knows. */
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
