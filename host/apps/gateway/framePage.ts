/*
 * Builds a page that one frame fills completely, for apps that live at a URL of their own.
 */
import { escapeMarkupAttribute } from "../../../contract";

export const framePage = (address: string) => `<!doctype html><style>
:root { color-scheme: light dark; }
html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; }
</style><iframe src="${escapeMarkupAttribute(address)}" allow="fullscreen; clipboard-write"></iframe>`;
