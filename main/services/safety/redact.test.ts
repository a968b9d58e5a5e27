import { expect, test } from 'vitest'
import { redactText } from '../log/redact.ts'
import { redactCredentials, redactSecrets } from './redact.ts'

const PEM = '-----BEGIN EC PRIVATE KEY-----\nabc\n-----END PRIVATE KEY-----'

test.each([
  ['sk-abcdefghij'],
  ['Bearer abcdefgh'],
  ['ASIAABCDEFGHIJKLMNOP'],
  ['ghs_abcdefghij123456'],
  [`github_pat_${'x'.repeat(20)}`],
  ['glpat-abcdefghij123456'],
  ['xoxp-1234567890'],
  [`AIza${'x'.repeat(30)}`],
  ['rk_test_abcdefghij'],
  [PEM],
  ['-----BEGIN PGP PRIVATE KEY BLOCK-----\nabc\n-----END PGP PRIVATE KEY BLOCK-----'],
  ['a2V5LXRoYXQtd2FzLWN1dA', '-----BEGIN ENCRYPTED PRIVATE KEY-----\na2V5LXRoYXQtd2FzLWN1dA'],
  ['a b', 'aws-secret-access-key = "a b"'],
  ['abcdefghij123456', 'AWS_SESSION_TOKEN=abcdefghij123456'],
  ['dXNlcjpwYXNz', 'Authorization: Basic dXNlcjpwYXNz'],
  ['k1', 'x-api-key: k1'],
  ['hunter2', 'password=hunter2'],
  ['hunter2', '{"passwd": "hunter2"}'],
  ['hunter2', 'DB_PASSWORD="hunter2 was cut'],
  ['abc', 'MODEL_API_KEY=abc'],
  ['abcdefgh', 'client_secret => abcdefgh'],
  ['abcdefgh', "credential: 'abcdefgh'"],
  ['p4ss', 'postgres://user:p4ss@host/db'],
  ['p4ss', 'redis://:p4ss@host'],
])('neither people nor the log see %j', (secret, text = `key ${secret} end`) => {
  expect(redactSecrets(text)).not.toContain(secret)
  expect(redactText(text).text).not.toContain(secret)
})

test.each([
  'import sk-learn-contrib',
  'Unexpected token: comma',
  'interface Login { password: string; secret: null }',
  'secret:\n  name: database',
  'throw new Error("Wrong password: " + name, "login")',
  'http://localhost:3000/a@b',
])('nothing is secret in %j', (text) => {
  expect(redactSecrets(text)).toBe(text)
  expect(redactText(text)).toEqual({ text, hits: 0 })
})

test.each(['-----BEGIN PRIVATE KEY-----#', "token='abcdefgh", 'a://b:', 'xoxb-', 'secret '])(
  'a long text of %j takes no longer than another',
  (part) => {
    // Were a pattern to begin anew at every place, this would take minutes.
    const text = part.repeat(100_000)
    expect(redactText(text).text.length).toBeLessThanOrEqual(text.length)
  },
)

test.each([
  ['sk-abc', 'sk-abc'],
  ['sk-ant-abcdefghijkl, sk-abcdefghijklmnop', '[REDACTED_API_KEY], [REDACTED_API_KEY]'],
  ['bearer abcdefghijkl, Bearer abcdefg', 'Bearer [REDACTED], Bearer abcdefg'],
  ['id AKIAABCDEFGHIJKLMNOP.', 'id [REDACTED_AWS_KEY].'],
  ['AWS_SECRET_ACCESS_KEY="abcdefghij/123456"', '[REDACTED_AWS_SECRET]'],
  ['ghp_abcdefghij123456 glpat-abcdefghij123456-', '[REDACTED_GITHUB_TOKEN] [REDACTED_GITLAB_TOKEN]'],
  [`xoxb-1234567890- AIza${'x'.repeat(30)}`, '[REDACTED_SLACK_TOKEN] [REDACTED_GOOGLE_KEY]'],
  [`${PEM}\n${PEM}`, '[REDACTED_PRIVATE_KEY]\n[REDACTED_PRIVATE_KEY]'],
  ['{"password": "abcdefgh", "user": "me"}', '{"password": [REDACTED], "user": "me"}'],
  ['Authorization: Bearer abcdefgh for me', 'Authorization: Bearer [REDACTED] for me'],
  ['token: glpat-abcdefghij123456', 'token: [REDACTED_GITLAB_TOKEN]'],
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
