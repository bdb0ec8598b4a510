import { useState } from 'react'
import { IconButton } from '../../ui/controls/IconButton'
import { back } from '../../ui/controls/icons'
import { createDesk, DeskContext } from './desk'
import { ChequeScreen } from './screen/ChequeScreen'

/** Cheque printing without an account. Nothing here knows a session or sends a token. */
export function PublicChequePrintingPage({ onBack }: { onBack: () => void }) {
  const [desk] = useState(() => createDesk(null))
  return (
    <div className="relative mx-auto min-h-dvh max-w-[1120px] pt-[var(--top-inset)] pr-[max(1rem,env(safe-area-inset-right))] pb-[max(1rem,env(safe-area-inset-bottom))] pl-[max(1rem,env(safe-area-inset-left))]">
      <header className="mb-4 flex items-center gap-3 border-line border-b py-3">
        <IconButton
          name="Back to sign in"
          icon={back}
          iconSize={24}
          size="lg"
          variant="quiet"
          onClick={onBack}
        />
        <h1 className="font-semibold text-lg [overflow-wrap:anywhere]">Cheque Printing 2.0</h1>
      </header>
      <main>
        <DeskContext value={desk}>
          <ChequeScreen />
        </DeskContext>
      </main>
    </div>
  )
}
