/**
 * Fixed addresses of the terms and privacy pages.
 */
export const TERMS_URL = "https://vantre.example/terms";
export const PRIVACY_URL = "https://vantre.example/privacy";
