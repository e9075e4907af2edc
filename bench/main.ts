import { agentRounds } from "./agentRounds";

await agentRounds();
