export interface ProviderNoticeOptions {
  providerName?: string;
  /** the provider's and the model's name, separated by " · " */
  modelLabel?: string;
  /** whether the chat's model runs on this machine */
  isLocal?: boolean;
  /** whether the provider no longer lists the chat's model */
  isRetired?: boolean;
  /** whether the model had begun to reply before the request failed */
  streamedPartialResponse?: boolean;
  /** whether to leave out the sentence that sends the user to the provider's billing page */
  omitBillingAction?: boolean;
}
