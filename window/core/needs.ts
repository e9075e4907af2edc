interface Connect<Services> {
  /** takes all of them, so that a forgotten one doesn't compile */
  (services: Services): void;
  /** for tests */
  some(services: Partial<Services>): void;
}

/**
 * What a room of the window needs from rooms that stand above it and use it in turn. It names the services
 * here, calls them through `needs`, and the shell connects them while the window starts.
 */
export function createNeeds<Services extends object>(room: string) {
  const connected: Partial<Services> = {};
  const needs = new Proxy(connected, {
    get: (services, name) => {
      if (!(name in services)) throw new Error(`${room}: "${String(name)}" isn't connected yet`);
      return services[name as keyof Services];
    },
  }) as Services;
  const some = (services: Partial<Services>): void => void Object.assign(connected, services);
  const connect: Connect<Services> = Object.assign((services: Services) => some(services), { some });
  return { needs, connect };
}
