// Runs the practice model by hand: npx tsx tests/support/provider/serve.ts --port 11434
import { parseArgs } from "node:util";
import { startProvider } from "./index";

const { values } = parseArgs({
  options: { port: { type: "string", default: "11434" }, pace: { type: "string", default: "15" } },
});
/**
 * Nothing is queued here, so accepted chat requests get the everyday answers. The listening server
 * keeps the process alive.
 */
const provider = await startProvider({ port: Number(values.port), pace: Number(values.pace) });
console.log(
  `Practice model at ${provider.address}/v1. Vantre finds it by itself on port 11434, 1234, 8000 or 8080.`,
);
// The single quotes keep the shell from expanding the asterisk in the value.
console.log(`To send all requests for model providers here, start Vantre with`);
console.log(`  VANTRE_PROVIDER_HOSTS='${provider.env.VANTRE_PROVIDER_HOSTS}'`);
