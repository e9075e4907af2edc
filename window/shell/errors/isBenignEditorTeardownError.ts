/** The code editor throws errors when it's closed, which do no harm. */
export function isBenignEditorTeardownError(error: unknown): boolean {
  if (typeof error !== "object" || error === null) return false;
  const field = (name: string) => {
    const value = (error as Record<string, unknown>)[name];
    return typeof value === "string" ? value : "";
  };
  if (field("message").includes("Encountered errors while disposing of store")) return true;
  const isFromEditor = /monaco-editor|editor\.api/.test(field("stack"));
  return (
    isFromEditor && (field("name") === "AggregateError" || /dispos(e|ed|es|ing|al)/i.test(field("message")))
  );
}
