import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'

interface FrameProps {
  title: string
  subtitle: string
  /** Top of the page, away from the form. */
  toolbar?: ReactNode
  /** Room for two fields side by side. */
  isWide?: boolean
  children: ReactNode
}

/** The quiet page around everything that happens before the workspace: one column, in reach of a thumb. */
export function Frame({ title, subtitle, toolbar, isWide, children }: FrameProps) {
  return (
    <main className="flex min-h-dvh flex-col px-5 pt-[max(20px,var(--top-inset))] pb-[max(24px,env(safe-area-inset-bottom))]">
      {toolbar}
      <div className={classes('m-auto w-full py-6 low:py-0', isWide ? 'max-w-180' : 'max-w-90')}>
        <header className="mb-8 text-center low:mb-5">
          <img
            src={`${import.meta.env.BASE_URL}icon.svg`}
            alt=""
            width={52}
            height={52}
            className="mx-auto mb-4 low:mb-2"
          />
          <h1 className="text-2xl leading-tight font-semibold tracking-tight">{title}</h1>
          <p className="mt-1 text-md text-balance text-muted">{subtitle}</p>
        </header>
        {children}
      </div>
    </main>
  )
}

export function Or() {
  return (
    <div className="flex items-center gap-3 text-xs text-muted before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
      OR
    </div>
  )
}
