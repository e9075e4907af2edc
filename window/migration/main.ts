import "../bridge/publishMigration";
import "../core/theme/base.css";
import "../core/theme/colourSheet";
import "./page.css";
import { showMigration } from "./showMigration";

// The stored theme can't be read while the settings are being moved, so the page uses the system's theme.
if (matchMedia("(prefers-color-scheme: light)").matches) document.documentElement.dataset.theme = "light";
showMigration(window.migrationAPI);
