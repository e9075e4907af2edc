/**
 * A browser checks the content of the scripts that a page imports, but not that of a worker's first script. So a
 * worker that is made while the host is gone gets none, and fails like one that couldn't be loaded.
 */
export function guardWorkers(isHostGone: () => boolean): void {
  const nothing = URL.createObjectURL(new Blob(["throw new Error('The host is gone.')"]));
  const Original = window.Worker;
  window.Worker = class extends Original {
    constructor(address: string | URL, options?: WorkerOptions) {
      super(isHostGone() ? nothing : address, options);
    }
  };
}
