interface Connect<Services> {
  /** requires all services, so that a missing one is a compile error */
  (services: Services): void;
  /** connects only some services, for tests */
  some(services: Partial<Services>): void;
}

/**
 * Lets a folder call functions of folders that it can't import, because they import it. The folder lists the
 * functions in a type and calls them through `needs`. The shell connects them while the window starts.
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
