/** The extensions of source files. Some languages have no parser here, so the map shows their files without links. */
const SOURCE =
  /\.([cm]?[jt]s|[jt]sx|pyi?|go|rs|java|cs|[ch]|cc|[ch]pp|[ch]xx|hh|rb|php|kts?|swift|scala|dart|lua|exs?|erl|hs|ml|clj|zig|vue|svelte|mm?|r|jl|pl|sh|ps1|sql)$/i;

export const isSourceName = (name: string): boolean => SOURCE.test(name) && !/\.min\.\w+$/.test(name);
