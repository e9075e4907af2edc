export interface ProviderNoticeOptions {
  providerName?: string;
  /** the provider's name, " · " and the model's */
  modelLabel?: string;
  /** the chat runs on a model of this machine */
  isLocal?: boolean;
  /** its vendor no longer lists the chat's model */
  isRetired?: boolean;
  /** the failed reply already shows something */
  streamedPartialResponse?: boolean;
  /** leaves out the sentence that sends the user to the provider's billing */
  omitBillingAction?: boolean;
}
