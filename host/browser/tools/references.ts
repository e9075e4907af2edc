import { ToolError } from "../../agent/tools/tool";
import type { Session } from "../../chromium/protocol";
import type { WebPage } from "../pages/webPage";

export interface PageElement {
  session: Session;
  backendNodeId: number;
  /**
   * A page can show other pages in frames. The browser gives some of these frames a `session` of their own. If the
   * element lies in such a frame, this is the frame.
   */
  frame?: PageElement;
  /** the element's role and name, for example `button "Save"` */
  label: string;
}

/**
 * Elements get the names e1, e2 and so on. This is the last number given. It's never reset, so that an old name can't
 * mean an element of another page.
 */
let lastNumber = 0;
const ofPage = new WeakMap<WebPage, References>();

/**
 * Gives each element of a page a short name, such as "e12", with which a model can say what to click. An element keeps
 * its name until another page is loaded.
 */
export class References {
  private readonly elements = new Map<string, PageElement>();
  /** the lines that described the page to the model most recently */
  outline?: string[];
  /** the lines that described the page when it last showed no dialog */
  behindDialog: string[] = [];
  /**
   * Some lines of the page change by themselves, for example a clock. So they don't show whether an action of the model
   * has had an effect. This holds the part of each such line that stays the same.
   */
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
