/**
 * Puts together a very small llama model as GGUF bytes in memory. The helpers encode single
 * values, strings and metadata fields; tinyModel then joins header, fields, tensor table, padding
 * and weights in the order the format wants. Tokens, scores, kinds and the rows of the embedding
 * and output tensors belong together by index, so a change to one must be made in all.
 */
const WIDTH = 32;
const ALIGNMENT = 32;
const TYPE = { uint32: 4, int32: 5, float32: 6, string: 8, array: 9 };

const u32 = (value: number) => Buffer.from(Uint32Array.of(value).buffer);
const u64 = (value: number) => Buffer.from(BigUint64Array.of(BigInt(value)).buffer);
const f32 = (value: number) => Buffer.from(Float32Array.of(value).buffer);
/**
 * The length counts bytes, not characters: "▁" is one character but three bytes.
 */
const text = (value: string) => Buffer.concat([u64(Buffer.byteLength(value)), Buffer.from(value)]);
const field = (key: string, type: number, ...value: Buffer[]) =>
  Buffer.concat([text(key), u32(type), ...value]);
const list = (key: string, type: number, items: Buffer[]) =>
  field(key, TYPE.array, u32(type), u64(items.length), ...items);

/** A GGUF file that the real engine loads. It knows nothing, and answers in random letters. */
export function tinyModel(): Buffer {
  const letters = [..."abcdefghijklmnopqrstuvwxyz▁"];
  const bytes = Array.from(
    { length: 256 },
    (_, byte) => `<0x${byte.toString(16).toUpperCase().padStart(2, "0")}>`,
  );
  // Pairs make texts shorter in tokens, so that the agent's prompt fits the context.
  const pairs = letters.flatMap((first) => letters.map((second) => first + second));
  // 3 special tokens, 256 bytes, 27 letters and 27 × 27 pairs make 1015.
  const tokens = ["<unk>", "<s>", "</s>", ...bytes, ...letters, ...pairs];
  const kinds = [2, 3, 3, ...bytes.map(() => 6), ...[...letters, ...pairs].map(() => 1)];
  const numbers = {
    "llama.context_length": 131_072,
    "llama.embedding_length": WIDTH,
    "llama.block_count": 1,
    "llama.feed_forward_length": WIDTH,
    "llama.attention.head_count": 1,
  };
  // Tools first, as many real templates have them beside the system prompt.
  const template =
    "{% if tools %}{% for tool in tools %}{{ tool.function.name }} {{ tool.function.description[:200] }}\n{% endfor %}{% endif %}" +
    "{% for message in messages %}{{ message.role }}: {{ message.content }}\n{% endfor %}assistant:";
  const fields = [
    field("general.architecture", TYPE.string, text("llama")),
    ...Object.entries(numbers).map(([key, value]) => field(key, TYPE.uint32, u32(value))),
    field("llama.attention.layer_norm_rms_epsilon", TYPE.float32, f32(1e-5)),
    field("tokenizer.chat_template", TYPE.string, text(template)),
    field("tokenizer.ggml.model", TYPE.string, text("llama")),
    list("tokenizer.ggml.tokens", TYPE.string, tokens.map(text)),
    list(
      "tokenizer.ggml.scores",
      TYPE.float32,
      tokens.map(() => f32(0)),
    ),
    list("tokenizer.ggml.token_type", TYPE.int32, kinds.map(u32)),
  ];

  // With weights of zero these layers add nothing to what the embedding passes on.
  const squares = ["attn_q", "attn_k", "attn_v", "attn_output", "ffn_gate", "ffn_up", "ffn_down"];
  // Only letters and pairs, of kind 1, have output weights above zero. They all score alike and
  // higher than the rest, so the answer is made of them.
  const tensors: [name: string, rows: number, weightOf: (row: number) => number][] = [
    ["token_embd", tokens.length, () => 1],
    ["output", tokens.length, (row) => (kinds[row] === 1 ? 1 : 0)],
    ...["output_norm", "blk.0.attn_norm", "blk.0.ffn_norm"].map(
      (name) => [name, 1, () => 1] as (typeof tensors)[0],
    ),
    ...squares.map((name) => [`blk.0.${name}`, WIDTH, () => 0] as (typeof tensors)[0]),
  ];
  let offset = 0;
  const places = tensors.map(([name, rows]) => {
    // The width comes first, though the weights are written row by row.
    const shape = rows === 1 ? [WIDTH] : [WIDTH, rows];
    const place = Buffer.concat([
      text(`${name}.weight`),
      u32(shape.length),
      ...shape.map(u64),
      u32(0),
      u64(offset),
    ]);
    // Counts bytes from the start of the weights, four for each number: the embedding takes 4 × 32
    // × 1015 = 129920. Sizes are multiples of 128, so each tensor stays aligned without padding
    // between them.
    offset += 4 * WIDTH * rows;
    return place;
  });
  const weights = tensors.map(([, rows, weightOf]) =>
    Buffer.from(
      Float32Array.from({ length: rows * WIDTH }, (_, at) => weightOf(Math.floor(at / WIDTH))).buffer,
    ),
  );
  const head = Buffer.concat([
    Buffer.from("GGUF"),
    u32(3),
    u64(tensors.length),
    u64(fields.length),
    ...fields,
    ...places,
  ]);
  // A head of 1000 bytes gets 24 more to reach 1024. The outer remainder keeps an aligned head
  // from getting 32.
  return Buffer.concat([head, Buffer.alloc((ALIGNMENT - (head.length % ALIGNMENT)) % ALIGNMENT), ...weights]);
}
