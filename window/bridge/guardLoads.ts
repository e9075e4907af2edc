/**
 * Blocks new workers and style sheets while the host is gone, since another program may be using its port.
 * The browser verifies imported scripts, but not these. A style sheet could even send out the contents of
 * text fields, by loading pictures. Code that needs a blocked file sees a loading error.
 */
export function guardLoads(isHostGone: () => boolean): void {
  const nothing = URL.createObjectURL(new Blob(["throw new Error('The host is gone.')"]));
  const Original = window.Worker;
  window.Worker = class extends Original {
    constructor(address: string | URL, options?: WorkerOptions) {
      super(isHostGone() ? nothing : address, options);
    }
  };

  const { head } = document;
  const append = head.appendChild.bind(head);
  // The built scripts use this function to load the style sheets of parts that are opened later.
  head.appendChild = <Item extends Node>(item: Item): Item => {
    if (!isHostGone() || !(item instanceof HTMLLinkElement && item.rel === "stylesheet")) return append(item);
    setTimeout(() => item.dispatchEvent(new Event("error")));
    return item;
  };
}
