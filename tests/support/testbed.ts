import { type ProviderOptions, type ScriptedProvider, startProvider } from "./provider";
import { connectClient, type SocketClient } from "./socketClient";
import { makeFolder, type RunningVantre, startVantre } from "./vantre";

export interface TestbedOptions {
  /** the host starts with the project open */
  opensProject?: boolean;
  /** more variables for the host */
  env?(dataDir: string): Record<string, string>;
  provider?: ProviderOptions;
}

/** What most tests need: a project, a running host, a model provider, and a client in place of a window. */
export interface Testbed {
  dataDir: string;
  project: { path: string };
  provider: ScriptedProvider;
  vantre: RunningVantre;
  client: SocketClient;
  /** ends the host and starts it again on the same data, with a new client */
  restart(signal?: NodeJS.Signals): Promise<void>;
  /** ends and removes everything */
  close(): Promise<void>;
}

export async function openTestbed({
  opensProject,
  env,
  provider: options,
}: TestbedOptions = {}): Promise<Testbed> {
  const [data, project, provider] = await Promise.all([makeFolder(), makeFolder(), startProvider(options)]);
  const start = async () => {
    const args = opensProject ? [project.path] : [];
    const vantre = await startVantre(data.path, args, { ...provider.env, ...env?.(data.path) });
    return { vantre, client: await connectClient(vantre.address, "window") };
  };
  const testbed: Testbed = {
    dataDir: data.path,
    project,
    provider,
    ...(await start()),
    restart: async (signal) => {
      await testbed.vantre.stop(signal);
      Object.assign(testbed, await start());
    },
    close: async () => {
      testbed.client.close();
      await testbed.vantre.stop("SIGKILL");
      await provider.stop();
      await Promise.all([data.remove(), project.remove()]);
    },
  };
  return testbed;
}
