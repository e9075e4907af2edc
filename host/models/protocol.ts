/*
 * Defines the protocol names: those of `ApiCompatibility`, plus "google".
 */
import type { ApiCompatibility } from "../../contract";

export type Protocol = ApiCompatibility | "google";
