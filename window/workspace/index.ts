export { ResizableSplitPane } from "./splitPanes/ResizableSplitPane";
export { COLLAPSED_STRIP_HEIGHT, ResizableVerticalSplitPane } from "./splitPanes/ResizableVerticalSplitPane";
