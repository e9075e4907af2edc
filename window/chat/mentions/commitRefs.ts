/*
 * Builds commit references, writes them as message tokens and words their label and title.
 * `tokenizeMentions` reads the tokens back by position, so the field order must match its pattern.
 */
import { escapeCommitTokenField } from "./tokenTexts";

export interface CommitRef {
  sha: string;
  shortSha: string;
  branch: string;
  subject: string;
  repo?: string;
}

export function createCommitRef(
  sha?: string,
  shortSha?: string,
  branch?: string,
  subject?: string,
  repo?: string,
): CommitRef {
  const [id, shortId, onBranch, title, inRepo] = [sha, shortSha, branch, subject, repo].map(
    (field) => field?.trim() ?? "",
  );
  // A blank `shortSha` becomes the first nine characters of `sha`, and a blank `repo` is left out.
  return {
    sha: id,
    shortSha: shortId || id.slice(0, 9),
    branch: onBranch,
    subject: title,
    ...(inRepo && { repo: inRepo }),
  };
}

/**
 * Escaping comes before joining, so the subject `a|b` becomes `a\|b` and stays one field.
 */
export const serializeCommitToken = ({ sha, shortSha, branch, subject, repo }: CommitRef): string =>
  `@{commit:${[sha, shortSha, branch, subject, ...(repo ? [repo] : [])].map(escapeCommitTokenField).join("|")}}`;

export const commitRefLabel = ({ shortSha }: CommitRef): string => shortSha;

export const commitRefTitle = ({ sha, shortSha, branch, subject, repo }: CommitRef): string =>
  [subject || shortSha, `commit ${sha}`, branch && `on ${branch}`, repo && `in ${repo}`]
    .filter(Boolean)
    .join("\n");
