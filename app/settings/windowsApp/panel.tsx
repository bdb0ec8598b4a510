import { type ReactNode, useEffect, useState } from 'react'

/** What the sections share: one action at a time, and one line that says how it went. */
export interface Panel {
  isBusy: boolean
  /** `work` may return what to say. `fallback` stands for a failure without words of its own. */
  act(work: () => unknown, fallback: string): void
  say(status: string): void
  fail(fault: string): void
}

/** Asked once. Undefined until the answer is there, null when there is none. */
export function useAnswer<T>(ask: () => Promise<T> | false, onFault?: () => void) {
  const [answer, setAnswer] = useState<T | null>()
  useEffect(() => {
    const asking = ask()
    if (!asking) return
    asking.then(setAnswer, () => {
      setAnswer(null)
      onFault?.()
    })
  }, [])
  return [answer, setAnswer] as const
}

export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid gap-2.5 border-t border-line pt-3.5 first:border-0 first:pt-0 [&>button]:justify-self-start">
      <h3 className="font-semibold">{title}</h3>
      {children}
    </section>
  )
}
