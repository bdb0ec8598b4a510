import { formatBusinessDateYmd, parseApiDateTime } from '../time/time'

const REGISTER_OPEN_MISMATCH_AFTER_MS = 86_400_000

interface Opened {
  opened_at?: string | null
  recalled_at?: string | null
}

export interface RegisterDateMismatch {
  reason: 'local_vs_server' | 'open_over_24h'
  localOpenedAt: unknown
  serverOpenedAt: unknown
  openAgeMs: number
}

function getRegisterOpenDateKey(register: Opened | null | undefined): string | null {
  const opened = parseApiDateTime(register?.opened_at)
  return opened ? formatBusinessDateYmd(opened) : null
}

/** A register that stays open for a day mixes the sales of several days. Null for a younger one, whatever its date. */
export function analyzeCashRegisterDateMismatch(
  local: Opened,
  server?: Opened | null,
  nowMs = Date.now(),
): RegisterDateMismatch | null {
  // One that was taken up again was not open in between.
  const localOpenedAt = local.recalled_at ?? local.opened_at
  const since = parseApiDateTime(localOpenedAt)
  const openAgeMs = since ? nowMs - since.getTime() : 0
  if (openAgeMs < REGISTER_OPEN_MISMATCH_AFTER_MS) return null
  const [here, there] = [local, server].map(getRegisterOpenDateKey)
  return {
    reason: here && there && here !== there ? 'local_vs_server' : 'open_over_24h',
    localOpenedAt,
    serverOpenedAt: server?.opened_at,
    openAgeMs,
  }
}
