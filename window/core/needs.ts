/**
 * What a room of the window needs from rooms that stand above it. It names the services here, calls them
 * through `needs`, and the shell connects them while the window starts. Tests connect their own.
 */
export function createNeeds<Services extends object>(room: string) {
  const connected: Partial<Services> = {};
  const needs = new Proxy(connected, {
    get: (services, name) => {
      if (!(name in services)) throw new Error(`${room}: "${String(name)}" isn't connected yet`);
      return services[name as keyof Services];
    },
  }) as Services;
  return { needs, connect: (services: Partial<Services>): void => void Object.assign(connected, services) };
}
