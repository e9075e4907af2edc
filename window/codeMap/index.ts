/**
 * The code map's tab. `status/` follows the host's builds, `cards/` explains why there is no map, `map/` navigates
 * between the levels, and `canvas/` draws one level.
 */
export * from "./views";
