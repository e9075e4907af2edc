/** A case's trouble that may be over when the case is begun again. One lost connection must not end a night's run. */
export class PassingTrouble extends Error {}
