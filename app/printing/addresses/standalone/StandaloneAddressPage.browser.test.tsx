/*
 * Runs the page in a browser and rewrites its storage in between, as another window would. It
 * checks that the selection follows the names when positions shift, both after a refused edit and
 * after a deletion.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../../../ui/testing'
import { STANDALONE_ADDRESSES } from '../book/printAddress'
import { StandaloneAddressPage } from './StandaloneAddressPage'

const store = (...names: string[]) =>
  localStorage.setItem(STANDALONE_ADDRESSES, JSON.stringify(names.map(name => ({ 'Shop Name': name }))))
const row = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('whoever is selected stays selected while another window deletes addresses', async () => {
  store('ANNA', 'BOB', 'CARL', 'DORA')
  show(<StandaloneAddressPage />)
  await row('BOB').click()
  await button('Edit Address').nth(1).click()
  store('BOB', 'CARL', 'DORA')
  // BOB was drawn at position 1, where CARL now stands, so the update is refused and the page
  // reloads with BOB at 0.
  await button('UPDATE ADDRESS').click()
  await expect.element(row('ANNA')).not.toBeInTheDocument()
  await expect.element(row('BOB')).toHaveAttribute('aria-pressed', 'true')
  await expect.element(row('CARL')).toHaveAttribute('aria-pressed', 'false')

  await row('DORA').click()
  store('BOB', 'DORA')
  await button('Delete Address').first().click()
  await button('DELETE').click()
  await expect.element(row('BOB')).not.toBeInTheDocument()
  await expect.element(row('DORA')).toHaveAttribute('aria-pressed', 'true')
})
