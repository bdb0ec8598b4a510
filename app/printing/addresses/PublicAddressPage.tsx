import { PageHeader } from '../../ui/page/PageHeader'
import { AddressScreen } from './screen/AddressScreen'

/** Opened from the sign-in screen: works from the device's copy of the address book and asks the server nothing. */
export function PublicAddressPage({ onBack }: { onBack: () => void }) {
  return (
    <main className="mx-auto min-h-dvh max-w-340 p-4 text-ink">
      <PageHeader title="Address Printing" onBack={onBack} />
      <AddressScreen />
    </main>
  )
}
