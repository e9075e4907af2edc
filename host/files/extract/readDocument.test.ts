/*
 * Checks the text and warnings that `readDocument` gets from attached documents, and the pictures
 * that `renderPdfPages` makes of a PDF. The documents are built in memory: `office` zips
 * hand-written XML parts, `pdf` puts a PDF together as text, and libraries make the others. Many
 * tests compare the whole text, so a changed blank line, tab or label fails them too. The tests
 * share only helpers without state, so their order doesn't matter.
 */
import { utils, write } from "@e965/xlsx";
import { createCanvas, loadImage, PDFDocument } from "@napi-rs/canvas";
import { strToU8, zipSync } from "fflate";
import { expect, it } from "vitest";
import { readDocument } from "./readDocument";
import { renderPdfPages } from "./renderPdfPages";

/**
 * Makes an office document from the names of its parts and their XML. The names must be full paths
 * within the archive, since a part is looked up by its exact name.
 */
const office = (parts: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])));
/**
 * The namespaces can be short dummies, because `readXml` just cuts the prefix off the names of
 * elements. Attributes keep their prefix, so `w:val` and `r:id` have to be spelled as in real
 * documents.
 */
const W = 'xmlns:w="w"';
const R = 'xmlns:r="r"';
/**
 * The ids count from r1 in the order of the arguments: `relations("a.xml", "b.xml")` makes r1 lead
 * to a.xml and r2 to b.xml.
 */
const relations = (...targets: string[]) =>
  `<Relationships>${targets.map((target, count) => `<Relationship Id="r${count + 1}" Target="${target}"/>`).join("")}</Relationships>`;

it("reads a Word document with headings, tables and what was left out", async () => {
  // `preserve` marks the blank at the end of "Plan & " as part of the text. The heading is split
  // into two runs, which must be joined without adding anything.
  const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
  // The style Heading2 becomes "## ", and three empty paragraphs shrink to one blank line. The
  // deleted text "gone" is left out. In the table, two paragraphs of one cell are joined by a
  // blank, and cells are separated by " | ".
  const bytes = office({
    "word/document.xml": `<w:document ${W}><w:body>
      <w:p><w:pPr><w:pStyle w:val="Heading2"/></w:pPr>${run("Plan &amp; ")}${run("scope")}</w:p>
      <w:p/><w:p/><w:p/>
      <w:p>${run("a")}<w:r><w:tab/></w:r>${run("b")}<w:r><w:delText>gone</w:delText></w:r></w:p>
      <w:tbl><w:tr><w:tc><w:p>${run("x")}</w:p><w:p>${run("y")}</w:p></w:tc><w:tc><w:p>${run("z")}</w:p></w:tc></w:tr></w:tbl>
    </w:body></w:document>`,
    "word/header1.xml": `<w:hdr ${W}><w:p>${run("School")}</w:p></w:hdr>`,
    "word/header2.xml": `<w:hdr ${W}><w:p>${run("School")}</w:p><w:p>${run("Mill Road")}</w:p></w:hdr>`,
    "word/footer1.xml": `<w:ftr ${W}><w:p/></w:ftr>`,
    "word/media/image1.png": "",
  });
  const { text, warnings } = await readDocument(bytes, "docx");
  // Both headers contain "School", but it is listed once. The footer is empty and so gets no
  // label.
  expect(text).toBe("## Plan & scope\n\na\tb\nx y | z\n\n[Header]\nSchool\nMill Road");
  // The picture is an empty file and still counts, since `countPictures` looks only at the names
  // of parts.
  expect(warnings).toEqual([expect.stringContaining("a picture")]);
});

it("knows the headings of a Word document in another language", async () => {
  const paragraph = (style: string, text: string) =>
    `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
  // The ids of these styles don't show which one is a heading. Only the name "heading 1" in
  // `word/styles.xml` does, and it gives "# ". The style named "Body Text" must add no mark.
  const bytes = office({
    "word/document.xml": `<w:document ${W}><w:body>${paragraph("berschrift1", "Ziele")}${paragraph("Textkrper", "Wenige")}</w:body></w:document>`,
    "word/styles.xml": `<w:styles ${W}><w:style w:styleId="berschrift1"><w:name w:val="heading 1"/></w:style><w:style w:styleId="Textkrper"><w:name w:val="Body Text"/></w:style></w:styles>`,
  });
  expect((await readDocument(bytes, "docx")).text).toBe("# Ziele\nWenige");
});

it("reads a sentence with a text box and notes, each once", async () => {
  const text = (words: string) => `<w:r><w:t xml:space="preserve">${words}</w:t></w:r>`;
  // The same box is put into `Choice` and `Fallback`, as Word does for older programs. It must
  // appear once, because `readXml` skips what is in `Fallback`.
  const box = `<w:txbxContent><w:p>${text("In the box")}</w:p></w:txbxContent>`;
  // The parts are called `document2.xml` and `footnotes2.xml`, so the reader can't rely on one
  // fixed name for them.
  const bytes = office({
    "word/document2.xml": `<w:document ${W} xmlns:mc="mc"><w:body><w:p>${text("It ends")}<w:r><w:footnoteReference w:id="2"/></w:r><w:r><mc:AlternateContent><mc:Choice>${box}</mc:Choice><mc:Fallback>${box}</mc:Fallback></mc:AlternateContent></w:r>${text(" in March.")}</w:p></w:body></w:document>`,
    "word/diagrams/data1.xml":
      '<d:pt xmlns:d="d" xmlns:a="a"><d:t><a:p><a:t>Plan, do</a:t></a:p></d:t></d:pt>',
    "word/footnotes2.xml": `<w:footnotes ${W}><w:footnote w:type="separator" w:id="-1"><w:p/></w:footnote><w:footnote w:id="2"><w:p>${text(" Of 2027")}</w:p></w:footnote></w:footnotes>`,
  });
  // The box stands in the middle of the sentence but comes after it, so that the sentence stays
  // whole. The diagram follows the body. The footnote of type "separator" is left out, and the
  // blank before "Of 2027" is trimmed.
  expect((await readDocument(bytes, "docx")).text).toBe(
    "It ends[^2] in March.\nIn the box\n\nPlan, do\n\n[^2]: Of 2027",
  );
});

it("reads the comments and tracked changes of a Word document after their paragraph", async () => {
  const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
  const deleted = '<w:del w:author="Ruth"><w:r><w:delText>18</w:delText></w:r></w:del>';
  const inserted = `<w:ins w:author="Ruth">${run("25")}</w:ins>`;
  // The `w:ins` inside `w:rPr` marks only the end of the paragraph as inserted. It holds no text,
  // so it must not lead to an empty "[Inserted by …]" line.
  const bytes = office({
    "word/document.xml": `<w:document ${W}><w:p><w:pPr><w:rPr><w:ins w:author="Ruth"/></w:rPr></w:pPr>${run("On ")}${deleted}${inserted}${run(" May")}<w:moveFrom w:author="Ines">${run("Bye")}</w:moveFrom><w:r><w:commentReference w:id="0"/></w:r></w:p><w:p><w:moveTo w:author="Ines">${run("Bye")}</w:moveTo></w:p></w:document>`,
    "word/comments.xml": `<w:comments ${W}><w:comment w:id="0" w:author="Paul"><w:p>${run("Too late?")}</w:p><w:p>${run("Ask Ines.")}</w:p></w:comment></w:comments>`,
  });
  // The paragraph itself reads as if the changes were accepted: 25 instead of 18, and without the
  // text that was moved away. The notes follow in the order of the document. The two paragraphs of
  // the comment share one line, so that each note takes exactly one.
  expect((await readDocument(bytes, "docx")).text.split("\n")).toEqual([
    "On 25 May",
    "[Deleted by Ruth: 18]",
    "[Inserted by Ruth: 25]",
    "[Moved away by Ines: Bye]",
    "[Comment by Paul: Too late? Ask Ines.]",
    "Bye",
    "[Moved here by Ines: Bye]",
  ]);
});

it("reads the notes on a workbook's cells", async () => {
  // The note is reached in steps: the workbook's r1 leads to the sheet, and the sheet's own
  // relations lead to `../comments1.xml`, which is `xl/comments1.xml` when seen from
  // `xl/worksheets/`.
  const bytes = office({
    "xl/workbook.xml": `<workbook ${R}><sheets><sheet name="Costs" r:id="r1"/></sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": relations("worksheets/sheet1.xml"),
    "xl/worksheets/sheet1.xml": '<worksheet><row><c r="A1"><v>4300</v></c></row></worksheet>',
    "xl/worksheets/_rels/sheet1.xml.rels": relations("../comments1.xml"),
    "xl/comments1.xml":
      '<comments><commentList><comment ref="A1"><text><r><t>Ruth:</t></r><r><t>\nWas 4450</t></r></text></comment></commentList></comments>',
  });
  // The line break within the note becomes a blank, and the note stands before the rows. The row
  // has no number of its own and is still shown as 1.
  expect((await readDocument(bytes, "xlsx")).text).toBe(
    "[Sheet Costs]\n[Note on A1: Ruth: Was 4450]\n1: 4300",
  );
});

it("reads a workbook's cells as they are shown", async () => {
  // A cell with `t="s"` holds a place in the shared strings, so 1 means "Su" and "m" joined. `s`
  // counts within `cellXfs` only: `s="1"` is format 14, a date. If the entry in `cellStyleXfs`
  // were counted too, it would lead to format 0, and 45292 would stay a number. The format of C4
  // has the letters d and y in quotes, which must not make it a date.
  const bytes = office({
    "xl/workbook.xml": `<workbook ${R}><sheets><sheet name="Costs" r:id="r1"/></sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": relations("worksheets/sheet1.xml"),
    "xl/sharedStrings.xml": "<sst><si><t>Day</t></si><si><r><t>Su</t></r><r><t>m</t></r></si></sst>",
    "xl/styles.xml":
      '<styleSheet><numFmts><numFmt numFmtId="164" formatCode="0.0 &quot;days&quot;"/></numFmts><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf numFmtId="0"/><xf numFmtId="14"/><xf numFmtId="164"/></cellXfs></styleSheet>',
    "xl/worksheets/sheet1.xml": `<worksheet><sheetData>
      <row><c r="A1" t="s"><v>0</v></c><c r="C1" t="s"><v>1</v></c></row>
      <row r="4"><c r="A4" s="1"><v>45292</v></c><c r="B4" t="b"><v>1</v></c><c r="C4" s="2"><v>12.500000000000002</v></c></row>
      <row><c r="AA5" t="inlineStr"><is><t>far</t></is></c></row>
    </sheetData></worksheet>`,
  });
  const { text } = await readDocument(bytes, "xlsx");
  // The missing B1 leaves two tabs between "Day" and "Sum". Rows keep their numbers across the
  // gap, and the one without a number after row 4 is 5. AA is the 27th column, so 26 tabs stand
  // before "far".
  expect(text).toBe(`[Sheet Costs]\n1: Day\t\tSum\n4: 2024-01-01\tTRUE\t12.5\n5: ${"\t".repeat(26)}far`);
});

it("reads a workbook that counts from 1904, with formulas before their results", async () => {
  // Counting from 1904 starts 1462 days later, so 43830 is the same day here as 45292 in the test
  // above. A1 names no style and so takes entry 0, which is a date in this workbook.
  const bytes = office({
    "xl/workbook.xml": `<workbook ${R}><workbookPr date1904="1"/><sheets><sheet name="A" r:id="r1"/></sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": relations("worksheets/sheet1.xml"),
    "xl/styles.xml": '<styleSheet><cellXfs><xf numFmtId="14"/></cellXfs></styleSheet>',
    "xl/worksheets/sheet1.xml":
      '<worksheet><row><c r="A1"><v>43830</v></c><c r="B1"><f>SUM(A1:A9)</f><v></v></c><c r="C1" t="str"><f>A1</f><v>x</v></c><c r="D1" t="str"><f t="shared" si="0"/><v>7</v></c></row></worksheet>',
    "xl/charts/chart1.xml": "<chart/>",
  });
  const { text, warnings } = await readDocument(bytes, "xlsx");
  // B1 has a formula without a stored result, so no arrow follows. D1 shares a formula whose text
  // isn't in the cell, which is shown as "…".
  expect(text).toBe("[Sheet A]\n1: 2024-01-01\t=SUM(A1:A9)\t=A1 → x\t=… → 7");
  expect(warnings).toEqual([expect.stringContaining("a picture")]);
});

it("reads slides in the order of the show, with notes", async () => {
  const slide = (text: string) =>
    `<p:sld xmlns:p="p" xmlns:a="a"><p:sp><a:p><a:t>${text}</a:t></a:p></p:sp></p:sld>`;
  // The list of slides names r2 before r1, so `slide2.xml` comes first and is numbered 1. One
  // target is relative and the other starts at the root of the archive, and both forms must
  // resolve.
  const bytes = office({
    "ppt/presentation.xml": `<p:presentation xmlns:p="p" ${R}><p:sldIdLst><p:sldId r:id="r2"/><p:sldId r:id="r1"/></p:sldIdLst></p:presentation>`,
    "ppt/_rels/presentation.xml.rels": relations("slides/slide1.xml", "/ppt/slides/slide2.xml"),
    "ppt/slides/slide1.xml": slide("End"),
    "ppt/slides/slide2.xml": slide("Begin"),
    "ppt/slides/_rels/slide1.xml.rels": relations("../notesSlides/notesSlide1.xml", "../diagrams/data1.xml"),
    "ppt/diagrams/data1.xml":
      '<d:pt xmlns:d="d" xmlns:a="a"><d:t><a:p><a:t>Plan, do</a:t></a:p></d:t></d:pt>',
    "ppt/comments/comment1.xml": "",
    "ppt/notesSlides/notesSlide1.xml":
      '<p:notes xmlns:p="p" xmlns:a="a"><p:sp><p:ph type="sldNum"/><a:p><a:t>7</a:t></a:p></p:sp><p:sp><p:ph type="body"/><a:p><a:t>Thank them</a:t></a:p></p:sp></p:notes>',
  });
  const { text, warnings } = await readDocument(bytes, "pptx");
  // The 7 on the notes page is only its slide number, marked by `sldNum`, and is left out. The
  // diagram's text belongs to the slide whose relations lead to it.
  expect(text).toBe("[Slide 1]\nBegin\n\n[Slide 2]\nEnd\nPlan, do\nNotes: Thank them");
  expect(warnings).toEqual([expect.stringContaining("comments")]);
});

/** The smallest PDF with one page of text and one without. */
function pdf(): Uint8Array {
  const content = "BT /F 12 Tf 20 20 Td (Hello page) Tj ET";
  // An object's number is its place in this list, counted from 1. `5 0 R` means the fifth entry,
  // so adding one in the middle shifts the references.
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 5 0 R/Resources<</Font<</F 6 0 R>>>>>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]>>",
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
  ];
  let text = "%PDF-1.4\n";
  const places = objects.map((object, count) => {
    // Taken before the object is added, since the table at the end needs the byte where it starts.
    // The length of the text equals the number of bytes only as long as everything here is ASCII.
    const place = text.length;
    text += `${count + 1} 0 obj${object}endobj\n`;
    // An entry of this table must be exactly 20 bytes long, which is why there is a blank before
    // the line break.
    return `${String(place).padStart(10, "0")} 00000 n \n`;
  });
  const table = text.length;
  text += `xref\n0 7\n0000000000 65535 f \n${places.join("")}trailer<</Size 7/Root 1 0 R>>\nstartxref\n${table}\n%%EOF`;
  return strToU8(text);
}

it("reads a PDF by pages and says which hold no text", async () => {
  // The second page gets no "[Page 2]" label. It shows only in `pageCount` and in the warning.
  expect(await readDocument(pdf(), "pdf")).toEqual({
    text: "[Page 1]\nHello page",
    pageCount: 2,
    warnings: [expect.stringContaining("1 of 2 pages")],
  });
});

it("says what it can't read instead of giving nothing as the text", async () => {
  // An old presentation doesn't throw but gives a warning, which `extractAttachment` puts into its
  // own error message.
  expect((await readDocument(new Uint8Array([1]), "ppt")).warnings).toHaveLength(1);
  await expect(readDocument(strToU8("no archive"), "docx")).rejects.toThrow();
  await expect(readDocument(strToU8("no document"), "pdf")).rejects.toThrow();
  await expect(readDocument(new Uint8Array([0, 1, 2]), "txt")).rejects.toThrow();
  expect((await readDocument(strToU8("a,b"), "csv")).text).toBe("a,b");
  // Exactly as large as `LARGEST_PART`, which is already refused, because a part must be smaller.
  // The blanks compress so well that the archive itself stays small.
  const large = office({ "word/document.xml": " ".repeat(100 * 1024 * 1024) });
  await expect(readDocument(large, "docx")).rejects.toThrow("The document is too large");
});

it("makes a picture of each page of a PDF, also of one that brings its own font", async () => {
  const document = new PDFDocument();
  for (const colour of ["red", "blue"]) {
    const page = document.beginPage(100, 100);
    page.fillText("Hello", 10, 90);
    page.fillStyle = colour;
    page.fillRect(0, 0, 50, 50);
    document.endPage();
  }
  const corner = createCanvas(1, 1).getContext("2d");
  const colours = [];
  for (const picture of await renderPdfPages(document.close())) {
    // Shifted by 10 pixels to the left and upwards, so that the only pixel of `corner` shows a
    // place inside the coloured square instead of the picture's edge.
    corner.drawImage(await loadImage(picture), -10, -10);
    const [red, , blue] = corner.getImageData(0, 0, 1, 1).data;
    // Compares with 200 instead of 255, since a JPEG doesn't keep colours exactly.
    colours.push(red > 200 ? "red" : blue > 200 ? "blue" : "none");
  }
  // The order counts as well: the pictures must come in the order of the pages.
  expect(colours).toEqual(["red", "blue"]);
});

it("reads an old workbook", async () => {
  // This format isn't a ZIP archive of XML, so `office` can't build it and the library writes it.
  const book = utils.book_new(utils.aoa_to_sheet([["Tea", 3]]), "Prices");
  const { text } = await readDocument(write(book, { type: "buffer", bookType: "xls" }), "xls");
  // The label has a colon and the rows have no numbers, unlike the text of an xlsx workbook.
  expect(text).toBe("[Sheet: Prices]\nTea\t3");
});
