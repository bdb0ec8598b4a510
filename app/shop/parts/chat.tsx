import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'

/** The messaging app's own green, by which shoppers know it. */
export const CHAT_GREEN = 'bg-[#25D366] text-[#04210f]'

const BUBBLE =
  'M12 2a10 10 0 0 0-8.6 15.1L2 22l5-1.3A10 10 0 1 0 12 2zm0 1.8a8.2 8.2 0 1 1-4.4 15.1l-.3-.2-2.7.8.8-2.7-.2-.3A8.2 8.2 0 0 1 12 3.8z'
const RECEIVER =
  'M8.6 7.2c-.8.3-1.4 1.2-1.4 2.2 0 2.7 4.2 7.1 7.4 7.1 1 0 2-.6 2.3-1.5l.1-.8-2.4-1.2-1.2 1.2c-1.5-.6-2.9-1.9-3.6-3.3l.9-1.1-1-2.5z'

export function MessagingAppIcon({ size = 20 }: { size?: number }) {
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} className="shrink-0" aria-hidden="true">
      <path d={BUBBLE + RECEIVER} fill="currentColor" fillRule="evenodd" />
    </svg>
  )
}

interface ChatLinkProps {
  /** Null where the shop has no number. */
  href: string | null
  /** For a link that shows the icon alone. */
  name?: string
  className?: string
  children?: ReactNode
}

export function ChatLink({ href, name, className, children }: ChatLinkProps) {
  if (!href) return null
  return (
    <a
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      title={name}
      aria-label={name}
      className={classes('ui-btn', className)}
    >
      <MessagingAppIcon size={18} />
      {children}
    </a>
  )
}
