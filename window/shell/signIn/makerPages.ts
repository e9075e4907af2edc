/** Where the maker of this build explains its terms. */
export const TERMS_URL = "https://vantre.example/terms";
export const PRIVACY_URL = "https://vantre.example/privacy";
