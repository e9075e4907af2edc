import { useEffect, useMemo } from "react";
import { create } from "zustand";
import { isCallableSkill, type Skill, type SlashCommand } from "../../contract";
import { isBuiltinCommand } from "../chat";
import { LogCategory, logger } from "../core";
import { skillsLoaded, useSkillsStore } from "./skills/skillsStore";

const useHostCommands = create<{ commands: readonly SlashCommand[] }>()(() => ({ commands: [] }));
/** the newest request for the host's commands */
let loading: Promise<void> | undefined;

const hostCommands = () => window.hostAPI?.slashCommands;

function load(read: "getCommands" | "reloadCommands"): Promise<void> {
  loading = request(read);
  return loading;
}

/** If this fails, the known commands stay. */
async function request(read: "getCommands" | "reloadCommands"): Promise<void> {
  try {
    useHostCommands.setState({ commands: (await hostCommands()?.[read]()) ?? [] });
  } catch (error) {
    logger.warn(LogCategory.RENDERER, "[SlashCommands] loading failed: {}", String(error));
  }
}

/** Reads the host's commands again. */
export const readSlashCommands = (): Promise<void> => load("getCommands");

/** Messages wait for this, since a command that isn't known yet would go to the model as text. */
export async function slashCommandsLoaded(): Promise<void> {
  await Promise.all([loading ?? load("getCommands"), skillsLoaded()]);
}

const toCommand = ({ name, description, filePath, disableModelInvocation }: Skill): SlashCommand => ({
  name,
  description,
  filePath,
  content: "",
  type: "skill",
  source: "skill",
  manualOnly: disableModelInvocation === true,
});

const merge = (commands: readonly SlashCommand[], skills: readonly Skill[]): SlashCommand[] => [
  ...commands,
  ...skills.filter(isCallableSkill).map(toCommand),
];

const isSkill = ({ type }: SlashCommand) => type === "skill";

/**
 * Sorts all commands by priority, because several can have the same name: the one picked from the list, those that the
 * program runs itself, the user's skills, then the others.
 */
export function commandsByRank(
  picked: SlashCommand | null,
  skills = useSkillsStore.getState().skills,
): SlashCommand[] {
  const all = merge(useHostCommands.getState().commands, skills);
  const isPicked = ({ name, type }: SlashCommand) => name === picked?.name && type === picked.type;
  const rankOf = (command: SlashCommand) =>
    isPicked(command) ? 0 : isBuiltinCommand(command) ? 1 : isSkill(command) ? 2 : 3;
  return all.toSorted((a, b) => rankOf(a) - rankOf(b));
}

/** All commands that a message can start with, kept up to date while the composer is shown. */
export function useSlashCommandList(): SlashCommand[] {
  const { commands } = useHostCommands();
  const skills = useSkillsStore((state) => state.skills);
  useEffect(() => {
    void load("getCommands");
    const stops = [
      hostCommands()?.onUpdated(() => void load("reloadCommands")),
      window.mcpAPI?.onPromptsChanged(() => void load("getCommands")),
    ];
    return () => {
      for (const stop of stops) stop?.();
    };
  }, []);
  return useMemo(() => merge(commands, skills), [commands, skills]);
}
