/** Answers one MCP message with these tools; a notification gets no answer. */
export async function answerMcp({ id, method, params }, tools) {
  if (id === undefined) return undefined;
  const answer = (result) => ({ jsonrpc: "2.0", id, result });
  if (method === "initialize")
    return answer({
      protocolVersion: params.protocolVersion,
      capabilities: { tools: {} },
      serverInfo: { name: "app", version: "1" },
    });
  if (method === "ping") return answer({});
  if (method === "tools/list") return answer({ tools });
  // For any method other than tools/call this is false, so an unknown method and an unknown tool
  // share the -32601 error below.
  const tool = method === "tools/call" && tools.find(({ name }) => name === params.name);
  if (!tool)
    return { jsonrpc: "2.0", id, error: { code: -32601, message: "There is no such method or tool." } };
  try {
    // A tool that returns undefined yields the text "null", since JSON.stringify(undefined) gives
    // no string.
    const text = JSON.stringify((await tool.run(params.arguments ?? {})) ?? null);
    return answer({ content: [{ type: "text", text }] });
  } catch (error) {
    // A failing tool is still a JSON-RPC result, marked isError, so its message reaches the caller
    // as content.
    return answer({ content: [{ type: "text", text: error.message }], isError: true });
  }
}
