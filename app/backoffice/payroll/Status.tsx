import { State, type Tone } from '../../ui/controls/State'

const TONES: Record<string, Tone> = {
  active: 'info',
  paid: 'good',
  approved: 'good',
  pending: 'warn',
  due: 'warn',
}

/** Of a loan, an installment or a day off. */
export function Status({ of }: { of: string }) {
  return <State tone={TONES[of]}>{of.replace('_', ' ')}</State>
}
