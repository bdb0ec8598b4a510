import type { ReactNode } from 'react'
import { Icon } from '../../ui/controls/Icon'

interface NoticeProps {
  icon: string
  title: string
  text?: string
  children?: ReactNode
}

/** In the place of a list that is empty, or of a shop that is not there. */
export function Notice({ icon, title, text, children }: NoticeProps) {
  return (
    <div className="grid justify-items-center gap-2 px-6 py-16 text-center">
      <span className="mb-2 grid size-16 place-items-center rounded-full bg-accent-light text-accent-ink">
        <Icon of={icon} size={28} />
      </span>
      <h2 className="text-lg font-semibold">{title}</h2>
      {text && text !== title && <p className="text-muted">{text}</p>}
      {children && <div className="mt-3">{children}</div>}
    </div>
  )
}
