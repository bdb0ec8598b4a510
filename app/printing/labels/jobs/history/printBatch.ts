/** Prints a batch again, or of it the items that have a quantity. False when it failed, which it has told itself. */
export type PrintBatch = (batch: string, quantities?: ReadonlyMap<string, number>) => Promise<boolean>
