/**
 * The extensions of source files, which the code map shows. Some of these languages have no parser here. Their files
 * appear in the map without links to other files.
 */
const SOURCE =
  /\.([cm]?[jt]s|[jt]sx|pyi?|go|rs|java|cs|[ch]|cc|[ch]pp|[ch]xx|hh|rb|php|kts?|swift|scala|dart|lua|exs?|erl|hs|ml|clj|zig|vue|svelte|mm?|r|jl|pl|sh|ps1|sql)$/i;

export const isSourceName = (name: string): boolean => SOURCE.test(name) && !/\.min\.\w+$/.test(name);
