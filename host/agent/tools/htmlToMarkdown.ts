/*
 * Turns HTML into Markdown with node-html-markdown and its default options.
 */
import { NodeHtmlMarkdown } from "node-html-markdown";

export const htmlToMarkdown = (html: string): string => NodeHtmlMarkdown.translate(html);
