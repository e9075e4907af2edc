import "../bridge/publishMigration";
import "../core/theme/base.css";
import "../core/theme/colourSheet";
import "./page.css";
import { showMigration } from "./showMigration";

// The settings are on the move, so the system tells the theme.
if (matchMedia("(prefers-color-scheme: light)").matches) document.documentElement.dataset.theme = "light";
showMigration(window.migrationAPI);
