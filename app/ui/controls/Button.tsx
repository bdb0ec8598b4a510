import type { ComponentProps } from 'react'
import { classes } from '../classes'
import { Spinner } from './Spinner'

export interface ButtonLook {
  /** One `primary` on a screen: the next step. All others are `quiet` or `ghost`. */
  variant?: 'primary' | 'quiet' | 'ghost' | 'danger' | 'accent-soft' | 'info' | 'success'
  /** md: 36 px, 44 px under a finger. lg: 44 px. xl: 56 px, the till. sm: inside rows. */
  size?: 'sm' | 'md' | 'lg' | 'xl'
  /** Fills the width of its container. */
  block?: boolean
  /** Its action is running: shows so and takes no further press. */
  busy?: boolean
}

function buttonClass(
  { variant = 'primary', size = 'md', block }: ButtonLook,
  ...more: (string | undefined)[]
) {
  return classes(
    'ui-btn',
    `ui-btn--${variant}`,
    size !== 'md' && `ui-btn--${size}`,
    block && 'ui-btn--block',
    ...more,
  )
}

export function Button({
  variant,
  size,
  block,
  busy,
  className,
  disabled,
  children,
  ...rest
}: ButtonLook & ComponentProps<'button'>) {
  return (
    <button
      type="button"
      {...rest}
      className={buttonClass({ variant, size, block }, className)}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
    >
      {busy && <Spinner size={16} />}
      {children}
    </button>
  )
}

/** Looks like a button, and leads out of the application. */
export function ButtonLink({
  variant,
  size,
  ...link
}: Pick<ButtonLook, 'variant' | 'size'> & ComponentProps<'a'>) {
  return <a {...link} className={buttonClass({ variant, size })} />
}
