/**
 * The code map's tab. `status/` follows the host's builds, `cards/` says why there is nothing to draw, `map/`
 * moves through the levels, and `canvas/` lays out and draws one of them.
 */
export * from "./views";
