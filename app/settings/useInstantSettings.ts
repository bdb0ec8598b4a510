import { useRef, useState } from 'react'
import { Refusal } from '../../common/refusal'
import { authService } from '../auth/authService'
import { useAuth } from '../auth/session'
import { isSameScope } from '../data/tillScope'

/**
 * Settings without a save button: a control moves at once, and springs back when its change is refused. Changes are
 * saved one after the other, so that neither an answer nor a refusal undoes a neighbour. `save` keeps `stored` true.
 */
export function useInstantSettings<Values extends object>(
  stored: Values,
  save: (patch: Partial<Values>) => Promise<unknown>,
  failure: string,
) {
  const { user } = useAuth()
  const [waiting, setWaiting] = useState<Partial<Values>[]>([])
  const [fault, setFault] = useState('')
  const line = useRef({ last: Promise.resolve(), newest: new Map<string, object>() })

  async function send(patch: Partial<Values>) {
    try {
      // Of many keystrokes on a slow line only the last one has to travel.
      if (Object.keys(patch).every(key => line.current.newest.get(key) !== patch)) return
      if (!isSameScope(await authService.getUser(), user))
        throw new Refusal('The selected branch changed. Open its settings again.')
      await save(patch)
    } catch (error) {
      if (!(error instanceof Refusal)) console.warn(failure, error)
      setFault((error instanceof Error && error.message) || failure)
    } finally {
      setWaiting(patches => patches.filter(other => other !== patch))
    }
  }

  function change(patch: Partial<Values>) {
    setFault('')
    setWaiting(patches => [...patches, patch])
    for (const key of Object.keys(patch)) line.current.newest.set(key, patch)
    line.current.last = line.current.last.then(() => send(patch))
  }

  const values: Values = Object.assign({}, stored, ...waiting)
  return { values, change, fault, isSaving: waiting.length > 0 }
}
