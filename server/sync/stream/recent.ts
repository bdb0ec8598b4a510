const KEEP_MS = 60_000

/** Shares the latest results among all who ask for the same within a minute. */
export class Recent<Value> {
  private readonly values = new Map<string | number, Promise<Value>>()

  constructor(private readonly size: number) {}

  get(key: string | number, make: () => Promise<Value>): Promise<Value> {
    const known = this.values.get(key)
    if (known) return known

    const value = make()
    this.values.set(key, value)
    value.catch(() => this.forget(key))
    setTimeout(() => this.forget(key), KEEP_MS).unref()
    const [oldest] = this.values.keys()
    if (this.values.size > this.size && oldest !== undefined) this.forget(oldest)
    return value
  }

  forget(key: string | number): void {
    this.values.delete(key)
  }
}
