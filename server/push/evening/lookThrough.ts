import type { Database } from '../../database/database'
import { runProcess } from '../../http/ownProcess'
import { turns } from '../../http/turns'
import type { Notice } from '../deliver'
import { NOT_FOUND } from './eveningNotices'
import type { Given } from './eveningProcess'
import code from './eveningProcess?thread'
import type { Span } from './strays'

const takeTurn = turns(2)

/** The notices of an evening: whatever a business has stored, the others' sales go on and their evenings come. */
export const lookThrough = (
  { connection }: Database,
  span: Span,
  { mostMs = 120_000, mostMb = 1024 } = {},
): Promise<Notice[]> =>
  takeTurn(async () => {
    const given: Given = { connection, span, mostMs }
    try {
      return await runProcess<Notice[]>(code, given, { mostMs, mostMb })
    } catch (error) {
      console.error('evening notices', error)
      return [NOT_FOUND]
    }
  })
