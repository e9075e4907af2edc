/** Why a message can't be sent, in the user's words. */
export class SendRefusal extends Error {}
