import type { InjectOptions } from 'fastify'
import type { Role } from '../../common/records/kinds'
import { writeRecords } from '../records/write'
import { type TestServer, unique } from '../testing'
import { createPerson, joinBusiness, lockPerson, type Person } from './people'
import { openSession } from './sessions'

/** Somebody who is signed in and sends requests. */
export interface Caller {
  person: Person
  token: string
  call(method: NonNullable<InjectOptions['method']>, url: string, payload?: object): Promise<Answer>
}

export interface Answer {
  status: number
  // biome-ignore lint/suspicious/noExplicitAny: each test knows what its route answers
  body: any
}

export function callerOf({ app }: TestServer, person: Person, token: string): Caller {
  return {
    person,
    token,
    async call(method, url, payload) {
      const answer = await app.inject({ method, url, payload, headers: { authorization: `Bearer ${token}` } })
      return { status: answer.statusCode, body: answer.body ? answer.json() : {} }
    },
  }
}

/** A new person without business and password, signed in. */
export async function newPerson(server: TestServer, name = 'person'): Promise<Caller> {
  const username = unique(name)
  const person = await createPerson(server.database, { username, email: `${username}@example.com` })
  const token = await openSession(server.database, person.id, { businessId: null, branchId: null })
  return callerOf(server, person, token)
}

/** A new business with its main branch, and its owner, signed in there. */
export async function newShop(server: TestServer, name = 'shop') {
  const owner = await newPerson(server, `${name}-owner`)
  const business = await owner.call('POST', '/api/v1/branches/businesses', businessForm(unique(name)))
  const businessId: number = business.body.data.id
  const branch = await owner.call('POST', '/api/v1/branches/branches', {
    business_id: businessId,
    branch_name: `${name} main branch`,
  })
  return { owner, businessId, branchId: branch.body.data.id as number }
}

/** Somebody who works elsewhere agrees to what a shop has offered. */
export const acceptInvitation = (invited: Caller, branchId: number) =>
  invited.call('POST', `/api/v1/auth/invitations/${branchId}`, { accept: true })

/** A new member of the staff, signed in. */
export async function hire(
  server: TestServer,
  business_id: number,
  branch_id: number,
  role: Role,
): Promise<Caller> {
  const staff = await newPerson(server, role)
  await server.database.query('update people set home_business_id = $2 where id = $1', [
    staff.person.id,
    business_id,
  ])
  await writeRecords(
    server.database,
    { id: business_id, before: tx => lockPerson(tx, staff.person.id) },
    records => joinBusiness(records, staff.person, { business_id, branch_id, role }),
  )
  return staff
}

export function businessForm(business_name: string) {
  return {
    business_name,
    email: 'shop@example.com',
    phone: '+94771234567',
    country: 'Sri Lanka',
    timezone: 'Asia/Colombo',
  }
}
