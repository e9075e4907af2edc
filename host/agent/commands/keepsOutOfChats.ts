/**
 * A variable from which bash defines `grep` anew, so that it skips the folders of chats. They lie in the project, and
 * what was said to a model on this machine mustn't reach another one because an agent searches its project. A search
 * still finds what a chat's folder holds if it names that folder with a slash at the end.
 */
export const GREP_KEEPS_OUT_OF_CHATS = {
  "BASH_FUNC_grep%%": `() { command grep --exclude-dir='chat-????????-????-????-????-????????????' "$@"; }`,
};
