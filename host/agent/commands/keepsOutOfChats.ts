/**
 * A variable from which bash defines `grep` anew, so that it skips the folders of chats. They lie in the project, and
 * what was said to a model on this machine mustn't reach another one because an agent searches its project. A search
 * that names a chat's folder still finds what it holds.
 */
export const GREP_KEEPS_OUT_OF_CHATS = {
  "BASH_FUNC_grep%%": `() { command grep --exclude-dir='chat-????????-????-????-????-????????????' "$@"; }`,
};
