/**
 * Calls `work` for a whole list, batch by batch. `atOnce` batches are processed at the same time. After a failure, no
 * further batch starts.
 */
export async function inBatches<Item>(
  items: Item[],
  { size, atOnce }: { size: number; atOnce: number },
  work: (batch: Item[]) => Promise<void>,
): Promise<void> {
  let next = 0;
  const failures: unknown[] = [];
  async function goOn(): Promise<void> {
    while (next < items.length && failures.length === 0) {
      next += size;
      await work(items.slice(next - size, next)).catch((error) => failures.push(error));
    }
  }
  await Promise.all(Array.from({ length: atOnce }, goOn));
  if (failures.length > 0) throw failures[0];
}
