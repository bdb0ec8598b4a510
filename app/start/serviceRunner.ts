import type { SessionUser } from '../auth/types'

type Stop = () => void

export interface Service {
  /** It ends and starts anew when one of these changes; it always ends with the session. */
  follows: (keyof Pick<SessionUser, 'id' | 'business_id' | 'branch_id'>)[]
  /** May return how to stop. Answers that come after the stop are the service's own to drop. */
  start: (user: SessionUser) => Stop | undefined
}

/** Keeps what runs in the background in step with who is signed in, and where. */
export function createServiceRunner(services: Service[]) {
  const running = new Map<Service, { key: string; stop?: Stop }>()

  function attempt<T>(work: () => T): T | undefined {
    try {
      return work()
    } catch (error) {
      // One faulty service must not keep the others from running.
      console.error('[App] Background service failed:', error)
    }
  }

  return {
    follow(user: SessionUser | null): void {
      for (const service of services) {
        const key = user && JSON.stringify(service.follows.map(field => user[field] ?? null))
        const current = running.get(service)
        if (current?.key === key) continue
        if (current) {
          running.delete(service)
          attempt(() => current.stop?.())
        }
        if (!user || key === null) continue
        const entry: { key: string; stop?: Stop } = { key }
        running.set(service, entry)
        entry.stop = attempt(() => service.start(user))
      }
    },
  }
}
