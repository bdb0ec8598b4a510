import type { ReactNode } from 'react'

/** What belongs together on a tab, under a line. */
export function Group({ title, about, children }: { title: string; about?: string; children: ReactNode }) {
  return (
    <section className="grid grid-cols-1 gap-3 border-t border-line pt-3.5">
      <div>
        <h4 className="font-semibold">{title}</h4>
        {about && <p className="text-muted text-sm">{about}</p>}
      </div>
      {children}
    </section>
  )
}
