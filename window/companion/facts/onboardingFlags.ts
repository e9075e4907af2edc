/** Keys in `appStorage`. A flag that is set holds "true". */
export const ONBOARDING_FLAGS = {
  done: "vantre_onboarding_done",
  introDone: "vantre_intro_done",
  redo: "vantre_redo_onboarding",
  microphone: "vantre_onboarding_mic_granted",
  disk: "vantre_onboarding_disk_granted",
} as const;
