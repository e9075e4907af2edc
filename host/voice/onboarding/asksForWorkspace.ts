/**
 * In the first conversation, a voice asks new users what they want to work on, and then offers to set up a workspace.
 * The functions in this file judge what the user said.
 */
const ASKS = [
  /\b(?:open|create|start|make|set\s*up|just give me)\b[^.?!]{0,24}\bwork\s*space\b/i,
  /\b(?:skip|stop)\b[^.?!]{0,30}\b(?:questions|setup|onboarding)\b/i,
  /\blet['’]?s (?:just )?(?:get started|jump in|dive in)\b/i,
  /\bjust open it\b/i,
];
/**
 * Matches questions, such as "What is a workspace?". They need an answer; the user hasn't asked for a workspace yet.
 */
const IS_QUESTION = /^\s*(?:what|how|why|when|where|which|who)\b|(?:[?？]|か。?)\s*$/i;
/**
 * Matches words that refuse something, in all languages of the program. If such a word wasn't meant as a refusal, the
 * only harm is that the user is asked once more.
 */
const REFUSES =
  /(?<!\p{L})(?:no|not|never|don['’]?t|later|wait|nein|nicht|kein\p{L}*|später|warte|nunca|ahora no|espera|non|pas|jamais|attends|mai|aspetta)(?!\p{L})|いいえ|ない|まだ|やめ|待/iu;

const AGREES =
  /^\P{L}*(?:well\P{L}+|also\P{L}+|bueno\P{L}+|alors\P{L}+|allora\P{L}+)?(?:(?:yes|yeah|yep|sure|ok|okay|go on|go ahead|do it|ja|gerne?|klar|sí|claro|vale|adelante|oui|d['’]accord|vas-y|sì|certo|va bene)(?!\p{L})|si\P{L}*$|はい|うん|お願い|どうぞ)/iu;
const LONGEST_YES = 40;

/** Whether the user refuses, wants to wait, or asks a question. */
export const hesitates = (words: string): boolean => REFUSES.test(words) || IS_QUESTION.test(words);

export const agrees = (words: string): boolean =>
  words.length <= LONGEST_YES && !hesitates(words) && AGREES.test(words);

export const asksForWorkspace = (words: string): boolean =>
  !hesitates(words) && ASKS.some((pattern) => pattern.test(words));
