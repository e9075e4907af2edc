/*
 * Builds a minimal page that sends the browser on to the address without delay.
 */
import { escapeMarkupAttribute } from "../../contract/escapeMarkup";

export const pageThatLeadsTo = (address: string): string =>
  `<!doctype html><meta charset="utf-8"><meta name="referrer" content="no-referrer"><meta http-equiv="refresh" content="0;url=${escapeMarkupAttribute(address)}"><title>Vantre</title>`;
