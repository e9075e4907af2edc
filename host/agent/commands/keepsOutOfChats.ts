/**
 * Variables from which bash defines two programs anew, since the chats lie in the project.
 *
 * `grep` skips the folders of chats: what was said to a model on this machine mustn't reach another one because an agent
 * searches its project. A search still finds what a chat's folder holds if it names that folder with a slash at the end.
 *
 * `git clean` leaves `.vantre` alone, also with `-x`, which deletes what Git ignores. With `-X` it deletes only that, so
 * there the folder has to count as not ignored.
 */
export const KEEPS_OUT_OF_CHATS = {
  "BASH_FUNC_grep%%": `() { command grep --exclude-dir='chat-????????-????-????-????-????????????' "$@"; }`,
  "BASH_FUNC_git%%": `() {
  [[ $1 == clean ]] || { command git "$@"; return; }
  local kept=(-e .vantre)
  [[ " $*" =~ " -"[a-zA-Z]*X ]] && kept=(-e '!.vantre' -e '!.vantre/**')
  command git clean "\${kept[@]}" "\${@:2}"
}`,
};
