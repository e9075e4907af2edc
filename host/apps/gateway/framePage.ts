/** A page with an app from an address of its own in a frame. `URL.href` writes the address, so it holds no quotes. */
export const framePage = (address: string) => `<!doctype html><style>
:root { color-scheme: light dark; }
html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; }
</style><iframe src="${address.replaceAll("&", "&amp;")}" allow="fullscreen; clipboard-write"></iframe>`;
