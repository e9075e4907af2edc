/*
 * Lists the device sizes on offer and finds the one that a given size comes close to.
 */
import type { Viewport } from "../../../contract";

export interface DevicePreset extends Viewport {
  name: string;
  category: "phone" | "tablet" | "laptop" | "desktop";
}

export const DEVICE_PRESETS: readonly DevicePreset[] = [
  { name: "iPhone SE", width: 375, height: 667, category: "phone" },
  { name: "iPhone 14", width: 390, height: 844, category: "phone" },
  { name: "iPad", width: 768, height: 1024, category: "tablet" },
  { name: "Laptop", width: 1280, height: 720, category: "laptop" },
  { name: "Desktop", width: 1920, height: 1080, category: "desktop" },
];

const NEAR_PX = 10;

/**
 * Both sides have to be within the tolerance, and the first match in the list wins. 380×670 is 5
 * and 3 away from 375×667 and matches it; the turned size 667×375 matches nothing.
 */
export const findDevicePreset = (width: number, height: number): DevicePreset | undefined =>
  DEVICE_PRESETS.find(
    (preset) => Math.abs(preset.width - width) <= NEAR_PX && Math.abs(preset.height - height) <= NEAR_PX,
  );
