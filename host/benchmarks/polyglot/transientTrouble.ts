/** A failure, such as a lost connection, that may not happen again if the exercise is started anew. */
export class TransientTrouble extends Error {}
