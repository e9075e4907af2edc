/** The speeds and curves of all animations. */
export const motionTokens = {
  /** in milliseconds */
  duration: { instant: 80, quick: 180, smooth: 320, slow: 520, epic: 900 },
  /** control points of cubic Bézier curves */
  easing: {
    standard: [0.4, 0, 0.2, 1],
    emphasized: [0.2, 0, 0, 1],
    decelerate: [0, 0, 0.2, 1],
    accelerate: [0.4, 0, 1, 1],
  },
  spring: { gentle: { stiffness: 170, damping: 26 }, snappy: { stiffness: 320, damping: 28 } },
  /** replaces all others if the user prefers reduced motion */
  reducedMotion: { duration: 180, easing: "linear" },
} as const;
