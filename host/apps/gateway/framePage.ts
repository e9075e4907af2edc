/** A page that shows another address in a frame. The address was written by `URL.href`, so it holds no quotes. */
export const framePage = (address: string) => `<!doctype html><style>
:root { color-scheme: light dark; }
html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; }
</style><iframe src="${address.replaceAll("&", "&amp;")}" allow="fullscreen; clipboard-write"></iframe>`;
