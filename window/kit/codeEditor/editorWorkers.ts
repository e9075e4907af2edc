/*
 * Chooses the worker class for a language label. The `?worker` imports give constructors, so a
 * thread only starts when `createEditorWorker` is called, and each call starts a new one.
 */
import EditorWorker from "monaco-editor/editor/editor.worker.js?worker";
import CssWorker from "monaco-editor/language/css/css.worker.js?worker";
import HtmlWorker from "monaco-editor/language/html/html.worker.js?worker";
import JsonWorker from "monaco-editor/language/json/json.worker.js?worker";
import TypeScriptWorker from "monaco-editor/language/typescript/ts.worker.js?worker";

/**
 * Related languages share a class. A label that isn't listed, such as "python", gives undefined at
 * run time despite the type, which leads to the general worker.
 */
const workers: Record<string, new () => Worker> = {
  css: CssWorker,
  scss: CssWorker,
  less: CssWorker,
  html: HtmlWorker,
  handlebars: HtmlWorker,
  razor: HtmlWorker,
  json: JsonWorker,
  typescript: TypeScriptWorker,
  javascript: TypeScriptWorker,
};

/** Creates the worker for a language. Other labels mean the editor's general worker. */
export const createEditorWorker = (label: string): Worker => new (workers[label] ?? EditorWorker)();
