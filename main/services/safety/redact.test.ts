import { expect, test } from 'vitest'
import { redactCredentials, redactSecrets } from './redact.ts'

const PEM = '-----BEGIN EC PRIVATE KEY-----\nabc\n-----END PRIVATE KEY-----'

test.each([
  ['sk-abc', 'sk-abc'],
  ['sk-ant-abcdefghijkl, sk-abcdefghijklmnop', '[REDACTED_API_KEY], [REDACTED_API_KEY]'],
  ['bearer abcdefghijkl, Bearer abcdefghijk', 'Bearer [REDACTED], Bearer abcdefghijk'],
  ['id AKIAABCDEFGHIJKLMNOP.', 'id [REDACTED_AWS_KEY].'],
  ['AWS_SECRET_ACCESS_KEY="abcdefghij/123456"', '[REDACTED_AWS_SECRET]"'],
  ['ghp_abcdefghij123456 glpat-abcdefghij123456-', '[REDACTED_GITHUB_TOKEN] [REDACTED_GITLAB_TOKEN]'],
  [`xoxb-1234567890- AIza${'x'.repeat(30)}`, '[REDACTED_SLACK_TOKEN] [REDACTED_GOOGLE_KEY]'],
  [`${PEM}\n${PEM}`, '[REDACTED_PRIVATE_KEY]\n[REDACTED_PRIVATE_KEY]'],
  ['{"password": "abcdefgh", "user": "me"}', '{"password": [REDACTED], "user": "me"}'],
  ['password=abcdefgh token := short', 'password=[REDACTED] token := short'],
  [
    'clone https://me:pass@host/x and https://host/a@b',
    'clone https://me:[REDACTED]@host/x and https://host/a@b',
  ],
])('tool output %j', (text, clean) => {
  expect(redactSecrets(text)).toBe(clean)
})

test.each([
  ['https://me:pass@host/x https://token@host', 'https://***@host/x https://***@host'],
  ['Authorization: Bearer abc; next', 'Authorization: ***; next'],
  ['authorization=abc, API-KEY : xyz', 'authorization=***, API-KEY : ***'],
  ['token: abc def my_token=abc', 'token: *** def my_token=abc'],
])('git output %j', (text, clean) => {
  expect(redactCredentials(text)).toBe(clean)
})
