import type { ModelProvider } from "../../../contract";
import { LOCAL_PROVIDER } from "../../catalogue";

/** The provider for model servers on the user's machine. */
export const findLocalEngineProvider = (providers: readonly ModelProvider[]): ModelProvider | undefined =>
  providers.find(({ id, isLocal }) => isLocal && id === LOCAL_PROVIDER.id);
