import { useEffect, useState } from 'react'
import { onAppEvent } from '../../foundation/events'

/** What `read` finds in the outbox, read again at each of its changes; `first` until the first answer. */
export function useOutboxReading<Answer>(read: () => Promise<Answer>, first: Answer): Answer {
  const [answer, setAnswer] = useState(first)
  useEffect(() => {
    let newest = 0
    const update = async () => {
      const mine = ++newest
      const found = await read()
      if (mine === newest) setAnswer(() => found)
    }
    void update()
    const stop = onAppEvent('outboxChange', update)
    return () => {
      newest = -1
      stop()
    }
  }, [read])
  return answer
}
