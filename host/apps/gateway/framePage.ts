import { escapeMarkupAttribute } from "../../../contract";

/** A page that shows another address in a frame. */
export const framePage = (address: string) => `<!doctype html><style>
:root { color-scheme: light dark; }
html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; }
</style><iframe src="${escapeMarkupAttribute(address)}" allow="fullscreen; clipboard-write"></iframe>`;
