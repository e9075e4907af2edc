/** The pages with the legal terms of this build. */
export const TERMS_URL = "https://vantre.example/terms";
export const PRIVACY_URL = "https://vantre.example/privacy";
