/*
 * Keeps a business's customer types in a device setting and brings them up to date from the
 * server. Loads and changes share one request function, which checks the answer and writes the
 * full list into that setting; the hook takes its list from there, not from the answer. A failed
 * load only marks the catalog offline, while a failed change throws to its caller.
 */
import { useEffect, useMemo, useState } from 'react'
import {
  type CustomerType,
  cleanTypeName,
  normalizeCustomerTypes,
  TYPE_NAME_FAULT,
} from '../../../common/customers/customerTypes'
import { Refusal } from '../../../common/refusal'
import { callServer, type ServerCall } from '../../foundation/api'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'

type BusinessId = number | string | null | undefined

interface TypesAnswer {
  business_id?: unknown
  types?: unknown
  created_key?: string
}

export interface CustomerTypeCatalog {
  types: CustomerType[]
  /** The server could not be asked: these are the types that this device has seen last. */
  offline: boolean
  /** Gives the key of the new type. */
  add(name: string): Promise<string | undefined>
  remove(key: string): Promise<unknown>
}

const copyOf = (businessId: BusinessId) =>
  deviceSetting(lsColon(`customer-types:${businessId}`), normalizeCustomerTypes)

/** Counts beginnings and ends of changes, so that a slow load cannot undo one. */
let changes = 0

async function ask(businessId: BusinessId, path: string, call: ServerCall = {}): Promise<TypesAnswer> {
  if (!businessId) throw new Refusal('Select a business before managing customer types')
  // With the count at 4, a load notes 4; an add that starts meanwhile makes it 5 and its good
  // answer 6, so the load's older list is dropped. A change that fails counts only its beginning,
  // so a load begun during it is still written.
  const before = call.method ? ++changes : changes
  const answer = await callServer<TypesAnswer | null>(
    `/api/v1/customers/types${path}?business_id=${businessId}`,
    {
      ...call,
      timeoutInMs: 12_000,
      fallback: 'Unable to save customer types',
    },
  )
  if (!answer.ok) {
    if (answer.status === 401) throw new Refusal('Sign in to manage customer types')
    const isAnswered = answer.failure === 'refused' || answer.failure === 'session'
    throw new Refusal(isAnswered ? answer.message : 'Connect to the internet to manage customer types')
  }
  const { data } = answer
  // The id may be a number here and text in the answer, so both are compared as text. An empty
  // answer also ends here, before anything is written.
  if (String(data?.business_id) !== String(businessId) || !Array.isArray(data?.types))
    throw new Refusal('Customer types belong to another business')
  if (call.method) changes++
  if (call.method || before === changes) copyOf(businessId).write(normalizeCustomerTypes(data.types))
  return data
}

/** The business's types: at once as this device knows them, then as the server does. Changing them needs the server. */
export function useCustomerTypes(user: { business_id?: BusinessId } | null | undefined): CustomerTypeCatalog {
  const businessId = user?.business_id
  const types = useMemo(() => copyOf(businessId), [businessId]).use()
  const [offline, setOffline] = useState(false)

  useEffect(() => {
    let isOpen = true
    async function load() {
      if (document.hidden) return
      // Any failure counts as not reached, also a refusal by the server or a missing business.
      const isReached = await ask(businessId, '').then(Boolean, () => false)
      // After a switch of business a late answer must not set the flag, though its list is still
      // stored under its own business's key.
      if (isOpen) setOffline(!isReached)
    }
    void load()
    document.addEventListener('visibilitychange', load)
    return () => {
      isOpen = false
      document.removeEventListener('visibilitychange', load)
    }
  }, [businessId])

  async function change(path: string, call: ServerCall) {
    const { created_key } = await ask(businessId, path, call)
    setOffline(false)
    return created_key
  }

  return {
    types,
    offline,
    async add(typed) {
      const name = cleanTypeName(typed)
      if (!name) throw new Refusal(TYPE_NAME_FAULT)
      return change('', { method: 'POST', body: { name } })
    },
    remove: key => change(`/${encodeURIComponent(key)}`, { method: 'DELETE' }),
  }
}
