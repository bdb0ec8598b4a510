import { useEffect, useState } from 'react'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { isNativeDeviceApp } from '../../../foundation/shells/nativeDevice'
import { nativePrinterScope } from '../../dispatch/transports/shellPrinters'

/** For whom and which branch the screen was opened: a printer is added for no other. Empty until it is known. */
export function useShellScope() {
  const [state, setState] = useState({ scope: '', fault: '' })
  useEffect(() => {
    if (!isNativeDeviceApp()) return
    nativePrinterScope().then(
      scope => setState({ scope, fault: '' }),
      error => setState({ scope: '', fault: errorMessage(error) }),
    )
  }, [])
  return state
}
