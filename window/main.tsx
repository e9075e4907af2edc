import "./bridge/publish";
import "./i18n";
import { createRoot } from "react-dom/client";

createRoot(document.getElementById("root") as HTMLElement).render(<p>Vantre</p>);
