/**
 * Gives databases, transactions and requests their events, with both on-handlers and added
 * listeners. A request settles once per round of work: success emits, so a listener that throws
 * stops the transaction that is delivering the result, while failure announces, so a listener's
 * error is only reported.
 */
type Listener = (event: object) => void

/** Unlike the browser's own, it lets a listener's failure reach whoever emitted the event. */
export class NativeSqliteEventTarget {
  private listeners: { type: string; listener: Listener; once?: boolean }[] = []

  addEventListener(type: string, listener: Listener, options?: { once?: boolean }): void {
    this.listeners.push({ type, listener, once: options?.once })
  }

  removeEventListener(type: string, listener: Listener): void {
    // Takes away every entry of this pair; a listener added twice is called twice until then.
    this.listeners = this.listeners.filter(one => one.type !== type || one.listener !== listener)
  }

  emit(type: string, fields?: object): void {
    const event = {
      type,
      target: this,
      currentTarget: this,
      defaultPrevented: false,
      preventDefault() {
        event.defaultPrevented = true
      },
      stopPropagation() {},
      ...fields,
    }
    const handler: unknown = Reflect.get(this, `on${type}`)
    if (typeof handler === 'function') handler.call(this, event)
    // The filter makes a list of its own, so listeners added or removed during the event do not
    // disturb this pass.
    for (const { listener, once } of this.listeners.filter(one => one.type === type)) {
      // Removed before the call, so that an event emitted from within the listener does not run it
      // again.
      if (once) this.removeEventListener(type, listener)
      listener.call(this, event)
    }
  }

  /** For what has happened for good: a listener's failure changes nothing about it. */
  announce(type: string): void {
    try {
      this.emit(type)
    } catch (error) {
      reportError(error)
    }
  }
}

export class NativeSqliteRequest extends NativeSqliteEventTarget {
  readyState: IDBRequestReadyState = 'pending'
  result: unknown
  error: unknown = null

  constructor(
    readonly source: object | null = null,
    public transaction: object | null = null,
  ) {
    super()
  }

  success(result: unknown): void {
    this.result = result
    // Done before the event, because a cursor refuses to continue while its request is pending.
    this.readyState = 'done'
    this.emit('success')
  }

  failure(error: unknown): void {
    this.error = error
    this.readyState = 'done'
    this.announce('error')
  }
}

/** As a browser lists the names of stores and indexes. */
export function nameList(names: readonly string[]) {
  const sorted = names.toSorted()
  return Object.assign(sorted, {
    contains: (name: string) => sorted.includes(name),
    item: (position: number) => sorted[position] ?? null,
  })
}
