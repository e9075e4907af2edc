/**
 * Bash takes a function from its environment under such a name. Chats lie in the project's folder, and what was
 * said to a model on this machine mustn't reach another one because an agent searches its project from the shell.
 * Whoever names a chat's folder still finds what it holds.
 */
export const GREP_KEEPS_OUT_OF_CHATS = {
  "BASH_FUNC_grep%%": `() { command grep --exclude-dir='chat-????????-????-????-????-????????????' "$@"; }`,
};
