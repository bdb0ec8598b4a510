import { Suspense, useState } from 'react'
import { ADMIN_SECTIONS } from './sections'

export function ErrorInboxPage() {
  const [id, open] = useState('dashboard')
  const section = ADMIN_SECTIONS.find(one => one.id === id)
  return (
    <div className="grid gap-4">
      <nav aria-label="Admin sections">
        {ADMIN_SECTIONS.map(one => (
          <button key={one.id} type="button" onClick={() => open(one.id)}>
            {one.label}
          </button>
        ))}
      </nav>
      <section aria-label={section?.label}>
        <Suspense>{section?.draw()}</Suspense>
      </section>
    </div>
  )
}
