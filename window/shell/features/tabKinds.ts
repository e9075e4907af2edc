/*
 * Maps each kind of tab to the component that shows it. Every kind but `chat` also sets `stays`,
 * and `browser` alone sets `takesOver`. The code layout and the studio layout pass this same table
 * to `PaneTreeView`, so a change here affects both.
 */
import { AppsView } from "../../apps";
import { BrowserLayers, hasDockedBrowser } from "../../browser";
import { CodeMapPage } from "../../codeMap";
import { SourceControlTab } from "../../panels";
import { RoutinesPage } from "../../routines";
import { ChatTab, FileTab, ReviewTab, type TabKinds } from "../../workspace";

export const TAB_KINDS: TabKinds = {
  file: { View: FileTab, stays: "always" },
  chat: { View: ChatTab },
  review: { View: ReviewTab, stays: "whileOpen" },
  browser: { View: BrowserLayers, stays: "whileOpen", takesOver: hasDockedBrowser },
  apps: { View: AppsView, stays: "whileOpen" },
  sourceControl: { View: SourceControlTab, stays: "whileOpen" },
  graph: { View: CodeMapPage, stays: "whileOpen" },
  routines: { View: RoutinesPage, stays: "whileOpen" },
};
