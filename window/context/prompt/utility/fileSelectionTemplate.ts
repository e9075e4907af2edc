import { withCrLf } from "../fillTemplate";

/** The prompt that asks a model which files it needs to answer the user. */
export const FILE_SELECTION_TEMPLATE =
  withCrLf(`Before any code is written, decide which files' full contents are needed for the user's request. Judge by the project description, the file summaries and the chat history.

<response_format_instructions>
Answer with one paragraph of reasoning, then, if it would help, one paragraph on further context that is missing, and last the list of file paths: one path on each line, with no other text, numbering or bullets, taken exactly from the file tree.

<response_format>
Your reasoning in one paragraph.

Further context that would help, if any.

first path
second path
</response_format>

<example>
The login form sends the wrong field, so the form and the route that reads it are needed.

src/pages/login.tsx
src/routes/session.ts
</example>
<example>
The totals are wrong only for some currencies. The function that adds them up and the table of currencies are needed.

A receipt with a wrong total would help to find the case.

lib/totals.py
lib/currencies.py
</example>

**IMPORTANT**
- The list of paths comes last. Nothing follows it.
- It holds only paths that are listed in the <file_tree> block, one on each line, and never placeholder paths such as "path/to/".
- Don't select a file again that was selected before.
- Check the chat history for files that the model asked for.
</response_format_instructions>

The context of the application follows. Name the files whose complete contents are needed.

<project_description>
{{PROJECT_DESCRIPTION}}
</project_description>
<file_tree>
{{FILE_TREE}}
</file_tree>
<db_tables>
{{DB_TABLES}}
</db_tables>
<file_summaries>
{{FILE_SUMMARIES}}
</file_summaries>
<previously_selected_files>
{{PREVIOUSLY_SELECTED_FILES}}
</previously_selected_files>
<user_instructions>
{{USER_PROMPT}}
</user_instructions>

`);
