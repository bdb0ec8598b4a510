import type { ReactNode } from 'react'

/** Two fields to a row where the form has the room: beside the list it is as narrow as on a phone. */
export function Pair({ children }: { children: ReactNode }) {
  return <div className="grid grid-cols-1 gap-3.5 empty:hidden @min-[480px]:grid-cols-2">{children}</div>
}
