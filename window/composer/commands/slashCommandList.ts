import { useEffect, useMemo } from "react";
import { create } from "zustand";
import type { Skill, SlashCommand } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { needs } from "../needs";

const useHostCommands = create<{ commands: readonly SlashCommand[] }>()(() => ({ commands: [] }));
let firstLoad: Promise<void> | undefined;

const hostCommands = () => window.hostAPI?.slashCommands;

/** A failure leaves the commands that are known. */
async function load(read: "getCommands" | "reloadCommands"): Promise<void> {
  try {
    useHostCommands.setState({ commands: (await hostCommands()?.[read]()) ?? [] });
  } catch (error) {
    logger.warn(LogCategory.RENDERER, "[SlashCommands] loading failed: {}", String(error));
  }
}

/** Who sends a command before the list is there would send it to the model. */
export const slashCommandsLoaded = (): Promise<void> => {
  firstLoad ??= load("getCommands");
  return firstLoad;
};

/** Skills that can be called: switched on, and not hidden behind another of the same name. */
export const isCallableSkill = ({ enabled, shadowedBy }: Skill): boolean => Boolean(enabled) && !shadowedBy;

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

export const getSlashCommands = (): SlashCommand[] =>
  merge(useHostCommands.getState().commands, needs.getSkills());

/** All commands that a message can begin with, followed for as long as the composer is shown. */
export function useSlashCommandList(): SlashCommand[] {
  const { commands } = useHostCommands();
  const skills = needs.useSkills();
  useEffect(() => {
    firstLoad = load("getCommands");
    needs.startSkills();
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
