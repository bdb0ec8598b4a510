import { getBusinessTimeZone } from '../time/time'

export const LONGEST_ADDRESS_TEXT = 200

export interface AddressPayload {
  shop_name: string
  street: string
  city: string
  phone: string
}

/** One print of labels for one recipient. */
export interface PrintLogItem {
  address_id: number | null
  shop_name: string
  phone: string
  box_count: number
  start_box: number
  end_box: number
  printed_at: string
}

/** Within a business the four texts are what an address is: saving them again adds nothing. */
export const identityOf = ({ shop_name, street, city, phone }: AddressPayload) =>
  JSON.stringify([shop_name, street, city, phone])

/** As 2024-03-05 09:07:02 on the clocks of the business, so that the prints of all its devices sort as text. */
export const printTime = (timeZone = getBusinessTimeZone()) =>
  new Date().toLocaleString('sv-SE', { timeZone })
