const ASKS = [
  /\b(?:open|create|start|make|set\s*up|just give me)\b[^.?!]{0,24}\bwork\s*space\b/i,
  /\b(?:skip|stop)\b[^.?!]{0,30}\b(?:questions|setup|onboarding)\b/i,
  /\blet['’]?s (?:just )?(?:get started|jump in|dive in)\b/i,
  /\bjust open it\b/i,
];
/** Somebody who asks what a workspace is wants to know it first. */
const IS_QUESTION = /^\s*(?:what|how|why|when|where|which|who)\b|\?\s*$/i;
/** in the window's languages; one word too many only means that the user is asked once more */
const REFUSES =
  /(?<!\p{L})(?:no|not|never|don['’]?t|later|wait|nein|nicht|kein\p{L}*|später|warte|nunca|ahora no|espera|non|pas|jamais|attends|mai|aspetta)(?!\p{L})|いいえ|ない|まだ|やめ|待/iu;

export const refuses = (words: string): boolean => REFUSES.test(words);

export const asksForWorkspace = (words: string): boolean =>
  !refuses(words) && !IS_QUESTION.test(words) && ASKS.some((pattern) => pattern.test(words));
