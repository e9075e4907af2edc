/** Stands in for an export whose body is on its way. */
export const notBuilt = <T>(name: string): T => {
  const refuse = (): never => {
    throw new Error(`${name} is not built yet`);
  };
  return new Proxy(refuse, { get: refuse, apply: refuse }) as T;
};
