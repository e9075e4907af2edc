import { ToolError } from "../../agent/tools/tool";
import type { Session } from "../../chromium/protocol";
import type { WebPage } from "../pages/webPage";

export interface PageElement {
  session: Session;
  backendNodeId: number;
  /** the nearest frame around this element whose content has a session of its own */
  frame?: PageElement;
  /** role and name, as the model read them */
  label: string;
}

/** Counts over all pages and navigations, so that an old reference never means another element. */
let lastNumber = 0;
const ofPage = new WeakMap<WebPage, References>();

/** Short names for the elements of a page. An element keeps its name until the page is left. */
export class References {
  private readonly elements = new Map<string, PageElement>();
  /** the page's lines as the model knows them */
  outline?: string[];
  /** the page's lines that an open dialog hides */
  behindDialog: string[] = [];
  /** for each line that changes by itself, such as a clock: the part that stays the same */
  readonly moving = new Set<string>();
  private names = new WeakMap<Session, Map<number, string>>();

  static of(page: WebPage): References {
    const known = ofPage.get(page);
    if (known) return known;
    const references = new References();
    ofPage.set(page, references);
    page.on(({ type }) => {
      if (type !== "did-navigate") return;
      references.elements.clear();
      references.outline = [];
      references.behindDialog = [];
      references.moving.clear();
      references.names = new WeakMap();
    });
    return references;
  }

  name(element: PageElement): string {
    const names = this.names.get(element.session) ?? new Map<number, string>();
    const name = names.get(element.backendNodeId) ?? `e${++lastNumber}`;
    this.names.set(element.session, names.set(element.backendNodeId, name));
    this.elements.set(name, element);
    return name;
  }

  find(name: string): PageElement {
    const element = this.elements.get(name.replace(/^\[|\]$/g, ""));
    if (element) return element;
    throw new ToolError(
      `${name} is no reference on this page; those from before a navigation don't hold. Take a new BrowserSnapshot.`,
    );
  }
}
