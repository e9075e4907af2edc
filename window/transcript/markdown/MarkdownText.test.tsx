// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import Markdown from "react-markdown";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { FileTreeNode } from "../../../contract";
import { chatStore } from "../../chat";
import { useFileBrowserStore } from "../../files";
import { readGfm } from "../../kit";
import { MarkdownContent } from "./MarkdownContent";
import { MarkdownTextSegment } from "./MarkdownTextSegment";

// Vitest hoists this above the imports, so MarkdownPiece draws its code blocks with the stub. A
// bare pre with the code as its text is enough for outline to compare with the reference reader's
// pre.
vi.mock("../codeBlock/CodeBlockBody", () => ({
  CodeBlockBody: ({ innerCode }: { innerCode: string }) => <pre>{innerCode}</pre>,
}));

const FENCE = "```";
/**
 * The indents decide what belongs to what: after "1. " an item's content starts at column 3, under
 * "nested" at 5 and under "deeper" at 7, where the last fence stands. The blank lines lie inside
 * the second item, so cutting the text at blank lines alone would tear the list apart.
 */
const ITEM_CODE = `1. ${FENCE}python
   def f(x):
       if x:
           return 1
   ${FENCE}
2. Then the settings:

   ${FENCE}
   a:
     b:
       - c
   ${FENCE}

   - nested
     - deeper

       ${FENCE}js
       if (x) {
         y();
       }
       ${FENCE}
`;

/** Replies as models write them. */
const REPLIES: Record<string, string> = {
  "nested lists with code": `Do this:\n\n${ITEM_CODE}\nAnd that's all.`,
  "a here-document in a step": `1. Write the file:\n   ${FENCE}bash\n   cat > a.txt <<'EOF'\n   one\n     two\n   EOF\n   ${FENCE}\n2. Read it:\n   ${FENCE}bash\n   cat a.txt\n   ${FENCE}\n\nDone.`,
  "reference links around a command": `See [the guide][1] and [Docs].\n\n${FENCE}bash\nnpm test\n${FENCE}\n\nMore of [it][1].\n\n[1]: https://example.com/guide\n[docs]: https://example.com/docs "Docs"\n`,
  "tables with code":
    "| Name | Use |\n|---|:-:|\n| `a` | **one** |\n| b \\| c | [x](https://example.com) |\n\nText ~~gone~~.",
  "a long table": `Rows:\n\n| Name | Use |\n|:--|--|\n${Array.from({ length: 45 }, (_, row) => `| [r${row}] | **b** \\| ${row} |\n`).join("")}\nEnd\n\n[r30]: https://example.com\n`,
  "a table that ends without a blank line": "| a |\n|---|\n| b |\nc\n- d",
  "a README in a longer fence": `Here it is:\n\n${FENCE}\`md\n# Title\n\n${FENCE}bash\nnpm i\n${FENCE}\n\nMore\n${FENCE}\`\n\nCopy it as a whole.`,
  "a long list": `Intro\n\n${Array.from({ length: 60 }, (_, index) => `${index + 1}. **Entry** with \`code\` and some more words\n    - below\n`).join("")}\nEnd`,
  "headings, quotes and tasks":
    "# One\n\n> Said\n> by\n>\n> him\n\n- [x] done\n- [ ] open\n\n---\n\n## Two\nText\\\nbelow",
  "a list with loose entries and text after it":
    "Intro\n- a\n\n  more of a\n- b\n\nText\n\n10. ten\n11. eleven\n",
  "code right after text and in tildes": `Text\n${FENCE}ts\nconst a = 1;\n\n\nconst b = 2;\n${FENCE}\nText\n\n~~~\n${FENCE}\n~~~\n`,
};

let place: HTMLElement;
/**
 * Renders within one test share this root, so a component that comes again with the same type and
 * key keeps its state. The streaming tests depend on that.
 */
let root: Root;

beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  // Each media query matches, so one that asks for reduced motion does too. RevealedText enables
  // its word-by-word reveal only without that preference, and the tests need the given text to be
  // there in full after one render.
  vi.stubGlobal("matchMedia", () => ({ matches: true, addEventListener() {}, removeEventListener() {} }));
  place = document.createElement("div");
  root = createRoot(place);
});
afterEach(async () => {
  // Unmounting comes before the globals are restored, because act still needs the flag set in
  // beforeEach.
  await act(() => root.unmount());
  vi.unstubAllGlobals();
});

/**
 * Elements missing here count only by their content. That matters for thead, tbody and tr: a long
 * table may be drawn in several parts, each with its own tbody, and should still equal a table
 * parsed in one go.
 */
const ELEMENTS = "p ul ol li h1 h2 blockquote table th td strong em del hr br code pre a".split(" ");

/** A plain reader leaves a line's end in the text, where a reply has a `<br>`. */
const textOf = (node: Node): string =>
  (node.textContent ?? "").replace(/(?<=\S)\n(?=\S)/g, "<br></br>").replace(/\n/g, " ");

/** What is read, whatever it is made of: the elements that mean something, with their texts. */
function outline(element: Element): string {
  const inner = [...element.childNodes]
    .map((node) => (node instanceof Element ? outline(node) : textOf(node)))
    .join("")
    .trim();
  const name = element.localName;
  // Code is compared by its exact text, inner line breaks included. The code element inside the
  // reference's pre is dropped, and so is one final line break, which FencedCode removes as well.
  if (name === "pre") return `<pre>${(element.textContent ?? "").replace(/\n$/, "")}</pre>`;
  return ELEMENTS.includes(name) ? `<${name}>${inner}</${name}>` : inner;
}

/**
 * Gives a view's outline in a form that doesn't depend on how the text was cut into pieces.
 * Neighbouring lists of the same kind are joined, since each piece draws a list of its own. Spaces
 * beside a tag go too, which is why expected strings in this file read "or$C" style, with no space
 * between a closing tag and the next word.
 */
async function outlineOf(view: React.ReactNode): Promise<string> {
  await act(() => root.render(view));
  return outline(place)
    .replace(/<\/([uo]l)><\1>/g, "")
    .replace(/\s*(<\/?[a-z\d]+>)\s*/g, "$1");
}

/**
 * The reference: the whole text parsed at once, with none of the app's own renderers or tidying.
 */
const plain = (text: string) => <Markdown remarkPlugins={[readGfm]}>{text}</Markdown>;

it.each(Object.entries(REPLIES))("shows %s as any other reader of markdown does", async (_what, text) => {
  // The reference must be turned into a string first, as the next render replaces it in the same
  // place.
  const expected = await outlineOf(plain(text));
  expect(await outlineOf(<MarkdownTextSegment key="whole" text={text} finalized />)).toBe(expected);
});

it.each(Object.entries(REPLIES))("shows %s the same way while it streams", async (_what, text) => {
  // Keeps the number of steps at 50 or fewer, with at least 5 characters each: 1000 characters
  // give steps of 20, while 62 characters give steps of 5.
  const stride = Math.max(5, Math.ceil(text.length / 50));
  // The last end may lie beyond the text, where slice simply stops. With 62 characters there are
  // 13 ends, up to 65, so the last step is the whole text.
  const ends = Array.from({ length: Math.ceil(text.length / stride) }, (_, step) => (step + 1) * stride);
  // What a line defines counts for the text before it as soon as the line is whole.
  const steps = ends.map((end) => text.slice(0, end)).filter((step) => !/\n\[.*$/.test(step));
  const expected: string[] = [];
  for (const step of steps) expected.push(await outlineOf(plain(step)));
  // All reference outlines are made before this loop. A plain render between two steps would
  // unmount the growing segment, and its splitter and definition finder would start afresh each
  // time instead of carrying on from the step before.
  const shown: string[] = [];
  for (const step of steps) shown.push(await outlineOf(<MarkdownTextSegment key="growing" text={step} />));
  expect(shown).toEqual(expected);
});

it("draws the harmless part of a file's own HTML, and no other", async () => {
  // The blank lines inside the details element end the HTML block there, so its opening and
  // closing tags are read apart, with markdown between them. The tag named "constructor" is also
  // the name of a property that every plain object inherits, so a careless lookup by tag name
  // would find something.
  const text = `<!-- logo --><h1 align="center" onclick="x()">
  <a href="https://example.com/?a=1&amp;b=2"><img src="logo.png" width="80" onerror="x()"></a><br/>Tool &amp; Co
</h1>

<details><summary>More</summary>

**Bold** and <a href="guide">a <sup>link</sup></a><script>x()</script>

</details>

<constructor x="1">After</constructor> <iframe src="https://example.com"></iframe>`;
  const shown = <MarkdownTextSegment text={text} finalized />;
  await act(() => root.render(<MarkdownContent file="/p/README.md">{shown}</MarkdownContent>));
  const parts = [...place.querySelectorAll("h1, img, details strong, details a")];
  // The link must keep the word inside its sup, although the renderers use sup for note marks, and
  // NoteMark draws a number without looking at its children.
  expect(parts.map(({ localName, textContent }) => [localName, textContent?.trim()])).toEqual([
    ["h1", "Tool & Co"],
    ["img", ""],
    ["strong", "Bold"],
    ["a", "a link"],
  ]);
  expect(place.innerHTML).not.toMatch(/onerror|onclick|x\(\)|script|iframe|logo -->/);
  // A tag that isn't drawn loses only itself; the words in it remain.
  expect(place.textContent).toContain("After");
});

it("looks for a picture on the whole disk, and then in the project", async () => {
  // The open project becomes the root of the file's text. For a path that starts with a slash,
  // pathsFrom then gives two candidates: the path as it stands, and the same path below the root.
  chatStore.getState().setCurrentPath("/home/me/p");
  const shown = <MarkdownTextSegment text="![chart](/home/me/p/out/chart.png)" finalized />;
  await act(() => root.render(<MarkdownContent file="/home/me/p/README.md">{shown}</MarkdownContent>));
  const picture = place.querySelector("img");
  expect(picture?.getAttribute("src")).toBe("/home/me/p/out/chart.png");
  // A failed load moves the picture on to the second candidate.
  await act(() => picture?.dispatchEvent(new Event("error")));
  expect(picture?.getAttribute("src")).toBe("/home/me/p/home/me/p/out/chart.png");
});

it("names a file's full path only if the name can mean no other file", async () => {
  // Makes only the fields that the file index reads. A path that doesn't end in ".ts" becomes a
  // folder.
  const node = (path: string, children: FileTreeNode[] = []) =>
    ({
      path,
      name: path.slice(path.lastIndexOf("/") + 1),
      is_directory: !path.endsWith(".ts"),
      children,
    }) as FileTreeNode;
  // Ignored and without children, so the index counts it as unread. From a file in it, "src/a.ts"
  // may mean /p/plans/src/a.ts or /p/src/a.ts. The first lies in an unread folder and can't be
  // ruled out, so two paths remain and the title stays as written.
  const plans = { ...node("/p/plans"), isIgnored: true };
  useFileBrowserStore.setState({ directoryTree: [plans, node("/p/src", [node("/p/src/a.ts")])] });
  chatStore.getState().setCurrentPath("/p");
  const shown = <MarkdownTextSegment text="`src/a.ts` [it](src/a.ts)" finalized />;
  const titles = async (file: string) => {
    await act(() => root.render(<MarkdownContent file={file}>{shown}</MarkdownContent>));
    return [...place.querySelectorAll("[title]")].map((element) => element.getAttribute("title"));
  };
  // Here the file's folder and the project are both /p, so the two candidates are one and the same
  // path, which the tree has.
  expect(await titles("/p/README.md")).toEqual(["/p/src/a.ts", "/p/src/a.ts"]);
  // The tree doesn't list what lies in an ignored folder, so there may be a "src/a.ts" too.
  expect(await titles("/p/plans/one.md")).toEqual(["src/a.ts", "src/a.ts"]);
});

// Standard markdown would make empty lists, headings or quotes of most of these. In the last row
// "2." stays an item, because it continues a list that has words.
it.each([
  ["400.", "<p>400.</p>"],
  ["-", "<p>-</p>"],
  ["#", "<p>#</p>"],
  [">", "<p>></p>"],
  ["It costs:\n\n- 12.\n- 13.", "<p>It costs:</p><ul><li>12.</li><li>13.</li></ul>"],
  ["1. One\n2.", "<ol><li>One</li><li></li></ol>"],
])("shows a sign without words, as in %j, as text", async (text, expected) => {
  expect(await outlineOf(<MarkdownTextSegment text={text} finalized />)).toBe(expected);
});

// HTML counts on from a list's first number, so 3, 2, 1 would show as 3, 4, 5 unless each item has
// its own value. A list written with 1 throughout is meant to count up and gets none. The null
// between "3" and "8" is the nested bullet.
it.each([
  ["3. bronze\n2. silver\n1. gold", ["3", "2", "1"]],
  ["See [it].\n\n3. yes\n   - so\n\n8. no\n\n[it]: https://example.com", ["3", null, "8"]],
  ["1. one\n1. two", [null, null]],
])("numbers the items of %j as they're written", async (text, expected) => {
  await act(() => root.render(<MarkdownTextSegment text={text} finalized />));
  expect([...place.querySelectorAll("li")].map((item) => item.getAttribute("value"))).toEqual(expected);
});

// These rows have written results instead of the plain reader's, which would differ: it makes 3 in
// 2*3*4 italic, leaves the asterisks around 「現金」 when a letter follows, and takes "Text" above
// "---" for a heading.
it.each([
  ["2*3*4, (5*3)*(6*2) and =A1*(1+C1)*B1", "<p>2*3*4, (5*3)*(6*2) and =A1*(1+C1)*B1</p>"],
  ["price*count=36, Kund*innen, cups*price=12", "<p>price*count=36, Kund*innen, cups*price=12</p>"],
  ["x**2 + y**2, 2**3**4, f(**a, **b)", "<p>x**2 + y**2, 2**3**4, f(**a, **b)</p>"],
  ["src/*/a/*.ts, b/**/*.ts, c/**/*.ts, (*), (*)", "<p>src/*/a/*.ts, b/**/*.ts, c/**/*.ts, (*), (*)</p>"],
  [
    "(*Never*), *a*/*b*, **9**th, **S**mall",
    "<p>(<em>Never</em>),<em>a</em>/<em>b</em>,<strong>9</strong>th,<strong>S</strong>mall</p>",
  ],
  [
    "は**「現金」**です。**注意。**次に",
    "<p>は<strong>「現金」</strong>です。<strong>注意。</strong>次に</p>",
  ],
  ["**토요일(19일)**입니다 *책*은", "<p><strong>토요일(19일)</strong>입니다<em>책</em>은</p>"],
  [
    "So \\(a_{1}*\\{b\\}*c_{2}\\) or\n\\[\n- x \\\\\n\\]",
    "<p>So \\(a_{1}*\\{b\\}*c_{2}\\) or<br></br>\\[<br></br>- x \\\\<br></br>\\]</p>",
  ],
  [
    "$$\\{a\\}$$, $\\{b\\}$, **$5**, \\$6 \\[Name\\]",
    "<p>$$\\{a\\}$$, $\\{b\\}$,<strong>$5</strong>, $6 [Name]</p>",
  ],
  ["\\\\host\\_a, C:\\_b\\(c) and __init__", "<p>\\\\host\\_a, C:\\_b\\(c) and __init__</p>"],
  ["[a](C:\\b_c), C:\\b\\*.c or D:\\d\\*.e", "<p><a>a</a>, C:\\b\\*.c or D:\\d\\*.e</p>"],
  ["\\$A, \\$B or $C\\d *e* $F", "<p>$A, $B or $C\\d<em>e</em>$F</p>"],
  [`${FENCE}js\n"${FENCE}", "C:\\_a"\n${FENCE}`, `<pre>"${FENCE}", "C:\\_a"</pre>`],
  [
    "1. a\n  - b\n    - c\n\n  d\n2. e",
    "<ol><li><p>a</p><ul><li>b<ul><li>c</li></ul></li></ul><p>d</p></li><li><p>e</p></li></ol>",
  ],
  [`1. a\n   ${FENCE}\nif x:\n  y\n${FENCE}\n2. b`, "<ol><li>a<pre>if x:\n  y</pre></li><li>b</li></ol>"],
  ["|a|\n|-|\n|`b|c` or `d`|", "<table><th>a</th><td><code>b|c</code>or<code>d</code></td></table>"],
  ["|a|\n|-|\n|C:\\_b|", "<table><th>a</th><td>C:\\_b</td></table>"],
  ["##Title\nText\n---\n#1", "<h2>Title</h2><p>Text</p><hr></hr><p>#1</p>"],
])("shows %j as it's meant", async (text, expected) => {
  expect(await outlineOf(<MarkdownTextSegment text={text} finalized />)).toBe(expected);
  // The outcome of the half isn't checked, since the cut may fall inside a mark. It gives the
  // segment a state to grow from, and the whole text must then look as if drawn afresh. As that
  // text isn't finalized, lone signs have their own test above.
  await outlineOf(<MarkdownTextSegment key="growing" text={text.slice(0, text.length / 2)} />);
  expect(await outlineOf(<MarkdownTextSegment key="growing" text={text} />)).toBe(expected);
});

it("keeps the lines of a letter that an agent writes, and fills those of a file", async () => {
  const text = "Kind regards,\n**Anna**\nSales";
  const shown = <MarkdownTextSegment text={text} finalized />;
  await act(() => root.render(shown));
  // The exact HTML also shows that a segment adds no element around its blocks.
  expect(place.innerHTML).toBe('<p dir="auto">Kind regards,<br><strong>Anna</strong><br>Sales</p>');
  await act(() => root.render(<MarkdownContent file="/p/README.md">{shown}</MarkdownContent>));
  expect(place.querySelector("br")).toBeNull();
  // The tag stands right before a line break, which already draws a br, so the html handler leaves
  // its own out.
  await act(() => root.render(<MarkdownTextSegment text={"Anna<br>\nSales"} finalized />));
  expect(place.querySelectorAll("br")).toHaveLength(1);
});

it("keeps notes together with their marks over the whole text", async () => {
  const text = `It leaks[^leak], badly[^2].\n\n${FENCE}bash\nnpm test\n${FENCE}\n\nSo again[^leak].\n\n[^leak]: See **line** 3\n[^2]: Or 4\n\n    Or 5\n\nEnd`;
  await act(() => root.render(<MarkdownTextSegment text={text} finalized />));
  // A mark's number is the place of its name among the notes of the whole text, so the repeated
  // mark after the code block is 1 again, though it's parsed in another piece.
  expect([...place.querySelectorAll("sup")].map((mark) => mark.textContent)).toEqual(["1", "2", "1"]);
  const notes = [...place.querySelectorAll("[data-part^='note:']")];
  expect(notes.map((note) => note.textContent?.replaceAll("\n", ""))).toEqual(["1See line 3", "2Or 4Or 5"]);
  // The default footnote section would bring a heading of its own.
  expect(place.querySelector("h2")).toBeNull();
});

it("begins a new line in a table's cell, and leaves all other HTML as text", async () => {
  const text = "| a |\n|---|\n| one<br>two<b>x</b> |\n\n<img src=x onerror=alert(1)>";
  await act(() => root.render(<MarkdownTextSegment text={text} finalized />));
  // Text follows the br directly, so it's drawn. The b tags become text and appear escaped.
  expect(place.querySelector("td")?.innerHTML).toBe("one<br>two&lt;b&gt;x&lt;/b&gt;");
  expect(place.textContent).toContain("<img src=x");
});
