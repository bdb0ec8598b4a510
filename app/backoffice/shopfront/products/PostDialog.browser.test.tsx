/*
 * Checks that, when the connection status cannot be read, the dialog's alert gives the reading
 * error and does not claim that Meta is not connected.
 */
import '../../../ui/ui.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { fakeServer } from '../../../auth/testing'
import { show } from '../../../ui/testing'
import { PostDialog } from './PostDialog'

test('a link that could not be asked about is not called missing', async () => {
  fakeServer()
  show(<PostDialog product={{ product_name: 'Soap' }} businessId={1} onClose={() => {}} />)
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^The server cannot be reached/)
})
