import { classes } from '../classes'

interface IconProps {
  /** A drawing from `icons.ts`: `import { cart } from './icons'`, then `<Icon of={cart} />`. */
  of: string
  size?: number
  className?: string
}

/** Decorative: what it stands beside, or the button around it, carries the name. */
export function Icon({ of, size = 18, className }: IconProps) {
  return (
    <svg
      className={classes('shrink-0', className)}
      viewBox="0 0 24 24"
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth={1.7}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
    >
      <path d={of} />
    </svg>
  )
}
