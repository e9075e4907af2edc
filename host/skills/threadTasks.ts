import { tasks } from "../threads/task";

export const skillTasks = tasks({
  readSkills: {
    load: async () => (await import("./readSkills")).readSkills,
    limitMs: 30_000,
  },
});
