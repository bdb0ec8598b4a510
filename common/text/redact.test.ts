/*
 * Checks that secrets are hidden both by field name and by pattern inside text, while look-alikes
 * stay readable and unusual values become plain data.
 */
import { expect, test } from 'vitest'
import { redact } from './redact'

test('secrets leave a record by the names of their fields, at any depth', () => {
  // Names are brought to one form before they are matched: newPassword becomes new_password,
  // X-Api-Key becomes x_api_key.
  const session = {
    username: 'nimal',
    access_token: 'a.b.c',
    user: { newPassword: 'x1', pin: 1234, 'X-Api-Key': 'k' },
  }
  expect(redact({ list: [session] })).toEqual({
    list: [
      {
        username: 'nimal',
        access_token: '[hidden]',
        user: { newPassword: '[hidden]', pin: '[hidden]', 'X-Api-Key': '[hidden]' },
      },
    ],
  })
  // The caller goes on using its session, so the real token must survive in the original.
  expect(session.access_token).toBe('a.b.c')
})

test.each([
  [
    'https://shop.lk/app/?customer_display=1&token=s3cret&x=1',
    'https://shop.lk/app/?customer_display=1&token=[hidden]&x=1',
  ],
  ['Authorization: Bearer abc.def-1', 'Authorization: [hidden]'],
  ['Authorization: Basic bmltYWw6eDE=', 'Authorization: [hidden]'],
  ['sent with Bearer abc.def-1 to /me', 'sent with Bearer [hidden] to /me'],
  ['body {"password":"a b","username":"nimal"}', 'body {"password":"[hidden]","username":"nimal"}'],
  ['{"body":"{\\"pin\\":\\"1 2\\",\\"a\\":1}"}', '{"body":"{\\"pin\\":\\"[hidden]\\",\\"a\\":1}"}'],
  ['got eyJhbGciOi.eyJzdWIi.c2ln back', 'got [hidden] back'],
  ['Gift Voucher GV-HSK2-3Y9E-26WW (Valid: 3 Months)', 'Gift Voucher GV-XXXX-XXXX-26WW (Valid: 3 Months)'],
  ['phone_otp_code=4711&phone=94771234567', 'phone_otp_code=[hidden]&phone=94771234567'],
])('secrets leave text: %s', (text, logged) => {
  expect(redact(text)).toBe(logged)
  // A second pass must change nothing; the Bearer pattern, for one, skips a value that is already
  // [hidden].
  expect(redact(redact(text))).toBe(logged)
})

test('what only sounds like a secret stays readable', () => {
  // The name exchange_token does end like a secret, but only strings and numbers are hidden, so
  // its object is copied with the id intact.
  const harmless = {
    token_number: 'EX-17',
    exchange_token: { id: 3 },
    shipping: 'shipping: free, spinning=1',
    pin: null,
  }
  expect(redact(harmless)).toEqual(harmless)
  expect(redact("Unexpected token '<' in JSON")).toBe("Unexpected token '<' in JSON")
})

test('anything that can be thrown or logged comes out as plain data', () => {
  const loop: Record<string, unknown> = {
    big: 5n,
    run: () => 1,
    at: new Date(0),
    why: new TypeError('token=x9'),
  }
  // Without the set of enclosing objects, this reference would recurse until the stack ran out.
  loop.self = loop
  // The function turns into undefined, which JSON.stringify drops, so no run is expected.
  expect(JSON.parse(JSON.stringify(redact(loop)))).toEqual({
    big: '5',
    at: '1970-01-01T00:00:00.000Z',
    why: { name: 'TypeError', message: 'token=[hidden]' },
    self: '[circular]',
  })
})
