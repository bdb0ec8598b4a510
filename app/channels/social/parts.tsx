/*
 * Small layout pieces for the social screens: cards, hints, warnings, button rows and lists. They
 * hold no state and draw only what they are given.
 */
import type { ComponentProps, ReactNode } from 'react'
import type { MessageTemplate } from '../../../common/social/answers'
import { Card } from '../../ui/controls/Card'
import { State } from '../../ui/controls/State'
import { type Fact, Facts } from '../../ui/lists/Facts'

export function Section({ children, ...card }: ComponentProps<typeof Card>) {
  return (
    <Card {...card}>
      <div className="grid grid-cols-1 gap-3 wrap-anywhere">{children}</div>
    </Card>
  )
}

export const Hint = ({ children }: { children: ReactNode }) => (
  <p className="text-sm text-muted">{children}</p>
)

/**
 * Accepts a falsy child and then draws nothing, so callers can write a condition directly inside
 * it, as in !account && words.warning.
 */
export function Warning({ children }: { children: ReactNode }) {
  if (!children) return null
  return (
    <p role="status" className="rounded-control bg-warn-soft px-3 py-2.5 text-sm text-warn wrap-anywhere">
      {children}
    </p>
  )
}

/** Those that have a value; 0 is one. */
export const KnownFacts = ({ facts }: { facts: readonly Fact[] }) => (
  <Facts facts={facts.filter(([, value]) => value || value === 0)} />
)

export const Buttons = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-2">{children}</div>
)

/**
 * Skips missing words: "en", null and "UTILITY" give "en · UTILITY". With nothing left it returns
 * an empty string, which lets callers fall back with ||.
 */
export const dotted = (...words: (string | null | undefined)[]) => words.filter(Boolean).join(' · ')

/**
 * With no rows the list element is empty and hides itself, so callers need not test the length.
 */
export function Rows({ children }: { children: ReactNode }) {
  return <ul className="divide-y divide-line empty:hidden">{children}</ul>
}

export function Row({
  title,
  note,
  children,
}: {
  title: string
  note?: string | null
  children?: ReactNode
}) {
  return (
    <li className="flex items-center justify-between gap-3 py-2">
      <span className="min-w-0">
        {title}
        {note && <span className="block text-xs text-muted">{note}</span>}
      </span>
      <span className="shrink-0">{children}</span>
    </li>
  )
}

/**
 * The key joins name and language, since one template name can exist in several languages. A
 * status other than APPROVED or REJECTED, such as PENDING, gets the warning tone.
 */
export function TemplateRows({ templates }: { templates: MessageTemplate[] }) {
  return (
    <Rows>
      {templates.map(({ name, language, status, category }) => (
        <Row key={`${name} ${language}`} title={name} note={dotted(language, category)}>
          <State tone={status === 'APPROVED' ? 'good' : status === 'REJECTED' ? 'bad' : 'warn'}>
            {status}
          </State>
        </Row>
      ))}
    </Rows>
  )
}
