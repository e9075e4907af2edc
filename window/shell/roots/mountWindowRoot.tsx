import { createRoot } from "react-dom/client";
import { WindowProjectRoot } from "./WindowProjectRoot";

export function mountWindowRoot(): void {
  const element = document.getElementById("root") as HTMLElement;
  createRoot(element).render(<WindowProjectRoot />);
}
