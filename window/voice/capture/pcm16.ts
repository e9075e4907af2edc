export function bytesOfBase64(text: string): Uint8Array {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
}

/** Returns the samples of a chunk. Throws if it isn't base64. */
export function decodePcm16(chunk: string): Int16Array {
  const bytes = bytesOfBase64(chunk);
  return new Int16Array(bytes.buffer, 0, bytes.length >> 1);
}
