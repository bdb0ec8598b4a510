/*
 * Shared pieces of the presence lists: the texts for time and device, the row limits for long
 * lists, and the avatar, person row and titled section. They hold no state and draw just what they
 * are given.
 */
import type { ReactNode } from 'react'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { isLowEndDevice } from '../../foundation/performance'
import type { OnlineSession } from './sessions'

export const formatPresenceTime = (time: string) => formatApiDateTime(time, { hour12: true })

/**
 * Empty parts drop out together with their separator: Windows, null and cashier give "Windows ·
 * cashier".
 */
export const describePresenceDevice = ({
  device,
  platform,
  role,
}: Pick<OnlineSession, 'device' | 'platform' | 'role'>) =>
  [device, platform, role].filter(Boolean).join(' · ')

/** Rows that a long list draws at first, and adds each time its end is reached. */
export function rowsAtOnce(rows: number) {
  // A weak device gets 20 whatever was asked for; otherwise 60 means 60 rows at first and 60 more
  // each time.
  const count = isLowEndDevice() ? 20 : rows
  return { initialCount: count, step: count }
}

export function Avatar({ name }: { name: string }) {
  // Hidden from screen readers, as the letter only repeats the name. Trimming makes " anna" an A,
  // and a blank name falls back to U.
  return (
    <span
      aria-hidden="true"
      className="grid size-9 shrink-0 place-items-center rounded-full bg-raised font-semibold text-ink"
    >
      {(name.trim() || 'U').slice(0, 1).toUpperCase()}
    </span>
  )
}

interface PersonRowProps {
  /**
   * Only these four fields are required, so a `PresenceDevice`, which has no session id, fits as
   * well as a full session.
   */
  session: Pick<OnlineSession, 'user_name' | 'device' | 'platform' | 'role'>
  badges: ReactNode
  /** When he was seen there. */
  time: string
  action?: ReactNode
}

/** A person on one device. */
export function PersonRow({ session, badges, time, action }: PersonRowProps) {
  return (
    <div className="ui-row">
      <Avatar name={session.user_name} />
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span className="ui-row__title">{session.user_name}</span>
          {badges}
        </div>
        <span className="ui-row__note">{describePresenceDevice(session)}</span>
        <span className="ui-row__note">{time}</span>
      </div>
      {action}
    </div>
  )
}

interface SectionProps {
  title: string
  about: string
  /** Null while it is not known. */
  count: number | null
  children: ReactNode
}

/**
 * React draws nothing for a null count but does draw 0, so unknown and empty look different.
 */
export function Section({ title, about, count, children }: SectionProps) {
  return (
    <section className="min-w-0 overflow-hidden rounded-card bg-surface" aria-label={title}>
      <header className="flex items-baseline gap-3 px-4 pt-4 pb-2">
        <div className="min-w-0 flex-1">
          <h3 className="text-md font-semibold">{title}</h3>
          <p className="text-sm text-muted">{about}</p>
        </div>
        <span className="text-muted tabular-nums">{count}</span>
      </header>
      {children}
    </section>
  )
}
