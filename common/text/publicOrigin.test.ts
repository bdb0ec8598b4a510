/*
 * Checks which address customers get: a given one wins unexamined, even a private one, and
 * otherwise the staff's own counts only if its host is known outside.
 */
import { expect, test } from 'vitest'
import { publicOrigin } from './publicOrigin'

test.each([
  ['', 'https://pos.example.lk', 'https://pos.example.lk'],
  ['', 'http://203.0.113.5:8080', 'http://203.0.113.5:8080'],
  ['', 'http://[2001:db8::7]', 'http://[2001:db8::7]'],
  ['https://pos.example.lk', 'http://localhost:8080', 'https://pos.example.lk'],
  ['https://192.168.1.10:8080', 'http://localhost:8080', 'https://192.168.1.10:8080'],
  ...[
    ...['localhost:8080', '127.0.0.1', '[::1]', '192.168.1.10:8080', '10.0.0.7', '172.31.0.1'],
    ...['100.64.0.9', '169.254.3.4', '[fe80::1]', '[fd00::7]', 'counter', 'counter.local'],
  ].map(host => ['', `http://${host}`, '']),
  ['', '', ''],
])('customers who are given "%s" and staff at "%s" lead to "%s"', (given, atHand, origin) => {
  expect(publicOrigin(given, atHand)).toBe(origin)
})
