import type { ReactNode } from 'react'
import { getPublicOrigin } from '../../foundation/aboutServer'
import { classes } from '../../ui/classes'

/** The public shop as this same application serves it. */
export const testShopUrl = (slug: string) =>
  `${getPublicOrigin() || location.origin}${import.meta.env.BASE_URL}store/${encodeURIComponent(slug)}`

/** Opens in a window of its own, which learns nothing of this one. */
export function ShopLink({
  to,
  className,
  children,
}: {
  to: string
  className?: string
  children?: ReactNode
}) {
  return (
    <a
      href={to}
      target="_blank"
      rel="noopener noreferrer"
      className={classes(
        'font-semibold text-accent-ink underline underline-offset-4 [overflow-wrap:anywhere]',
        className,
      )}
    >
      {children ?? to}
    </a>
  )
}
