/** A failure that may be gone when the case is begun again, such as a lost connection. */
export class TransientTrouble extends Error {}
