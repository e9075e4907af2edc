export const PromptTokenRing = () => null;
