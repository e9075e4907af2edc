/** A failure that may not happen again if the case is started anew, such as a lost connection. */
export class TransientTrouble extends Error {}
