/*
 * Checks symbol extraction, import extraction and the lookup of a name by its position against
 * small texts in many languages. The table of languages goes through `outline`, which turns each
 * symbol into one line of text, so a failure shows kind, name, range and container together.
 * Further tests feed in texts of extreme length and the forms an import can take.
 */
import { expect, test } from 'vitest'
import { extractSymbols } from './extract.ts'
import { extractImports, specifierTargets } from './imports.ts'
import { symbolAtPosition } from './position.ts'

/**
 * A symbol becomes "3-4 method Stack › Push": first and last line, kind, then the container if
 * there is one. The signature is left out, so no row of the table checks it.
 */
const outline = async (path: string, text: string) =>
  (await extractSymbols(path, text)).map(
    ({ kind, name, line, endLine, container }) =>
      `${line}-${endLine} ${kind} ${container ? `${container} › ` : ''}${name}`,
  )

/** By file, the text with what is found in it. */
const LANGUAGES: [file: string, text: string, symbols: string[]][] = [
  [
    'a.ts',
    `const q = /['"]/
abstract class Shape<T> {
  area = () => 1
  abstract grow(by: number): void
  static async *all() { const inner = function () {} }
}
interface Named { name(): string }
export const total = async (x: number) => {
  return { method() {} }
}
const y = (await z())
declare function wait(ms: number): void
namespace A.B { type Id = string }`,
    [
      '2-6 class Shape',
      '3-3 method Shape › area',
      '4-4 method Shape › grow',
      '5-5 method Shape › all',
      '7-7 interface Named',
      '8-10 const total',
      '12-12 function wait',
      '13-13 module A.B',
    ],
  ],
  [
    'a.vue',
    '<template>\n</template>\n<script setup lang="ts">\nfunction f() {}\n</script>\n<script>let g = () => 1</script>',
    ['4-4 function f', '6-6 variable g'],
  ],
  [
    'a.py',
    `@once
@named("a")
class A:
    async def f(
        self,
        x,
    ):
        return x

def g(): pass
`,
    ['1-8 class A', '4-8 method A › f', '10-10 function g'],
  ],
  [
    'a.go',
    `type Stack[T any] struct { items []T }
type Id = int
func (s *Stack[T]) Push(x T) {
}
func main() {}`,
    ['1-1 struct Stack', '2-2 type Id', '3-4 method Stack › Push', '5-5 function main'],
  ],
  [
    'a.rs',
    `trait Grow<'a> { fn grow(&'a self); }
impl<'a, T> Grow<'a> for shapes::Circle<T> {
    fn grow(&'a self) { let c = '"'; }
}
fn main() {}`,
    ['1-1 trait Grow', '2-4 impl Circle', '3-3 method Circle › grow', '5-5 function main'],
  ],
  [
    'a.c',
    `struct item *next;
static char **names(int a)
{
}
typedef struct {
  int x;
} Point;`,
    ['2-4 function names', '7-7 struct Point'],
  ],
  [
    'a.hpp',
    `class Shape {
  Shape();
  virtual ~Shape() {}
  int *edges(int a);
};
void geo::Shape::draw() {}
template <class T> T most(T a, T b) { return a; }`,
    [
      '1-5 class Shape',
      '2-2 method Shape › Shape',
      '3-3 method Shape › ~Shape',
      '4-4 method Shape › edges',
      '6-6 method Shape › draw',
      '7-7 function most',
    ],
  ],
  [
    'A.java',
    'enum E {\n A;\n void f() {}\n}\nrecord R(int a) {\n R {}\n}',
    ['1-4 enum E', '3-3 function f', '5-7 class R'],
  ],
  ['a.cs', 'struct S {\n int F() => 1;\n}', ['1-3 struct S', '2-2 method S › F']],
  ['a.php', '<?php\ntrait T {\n  function &f() {}\n}', ['2-4 trait T', '3-3 method T › f']],
  ['a.rb', 'module A::B\n  def self.go?\n  end\nend', ['1-4 module A::B', '2-3 method A::B › go?']],
  ['a.sh', 'deploy-all() {\n  :\n}', ['1-3 function deploy-all']],
  [
    'a.kt',
    `class A(val q: Char = '"') {
    fun <T> List<T>.each(then: (T) -> Unit = { }): Int {
        if (x) { y() }
    }
}
fun short() = 1
fun main() {
}`,
    ['1-5 class A', '2-4 method A › each', '6-6 function short', '7-8 function main'],
  ],
  [
    'a.dart',
    `class A {
  A.named(this.x);
  Widget build(Context c) {
    if (x) { print(x); }
  }
}
void main() {
}`,
    ['1-6 class A', '2-2 method A › A.named', '3-5 method A › build', '7-8 function main'],
  ],
  [
    'a.swift',
    `public class A {
  class func make() {
  }
  init?(x: Int) {}
}
protocol P {
  func a()
}`,
    ['1-5 class A', '2-3 method A › make', '4-4 method A › init', '6-8 interface P', '7-7 method P › a'],
  ],
  [
    'a.lua',
    `--[[ function no() ]]
local function f(a)
  if a then return "end" elseif b then return 2 end
  for i = 1, 2 do print(i) end
end
function M.g:h() end`,
    ['2-5 function f', '6-6 function M.g:h'],
  ],
  [
    'a.ex',
    `defmodule A.B do
  @doc """
  def no do
  """
  def f?(x) do
    if x do
      1
    end
  end
  defp g(x), do: x
end`,
    ['1-11 module A.B', '5-9 method A.B › f?', '10-10 method A.B › g'],
  ],
  ['a.md', '# One *two* ##\n    # code\n### ', ['1-1 module One two']],
  ['a.yml', 'name: x\n- my id: 1\n"quoted": 2\n# no: 3', ['1-1 const name', '2-2 const my id']],
  ['a.json', '{\n"a": 1 }', []],
  ['a.scss', '@mixin m {\n}\n.a  > b[c="d"] {\n  /* } */\n}', ['1-2 function m', '3-5 const .a > b[c="d"]']],
  ['a.html', '<p><b id="x">\n</div><App x>\n<p>', ['1-1 const x', '2-2 class App']],
  [
    'a.sql',
    'CREATE TABLE IF NOT EXISTS public."users" (\n);\n-- CREATE VIEW no\ncreate or replace function f() x',
    ['1-1 struct users', '4-4 function f'],
  ],
  [
    'a.dockerfile',
    'FROM --platform=x a/node:18 AS build\nFROM a/node:20',
    ['1-1 module build', '2-2 module node:20'],
  ],
  ['a.hs', "foldl' :: a -> b\ninstance Show A where", ["1-1 function foldl'", '2-2 impl Show']],
  [
    'a.m',
    '@protocol P;\n- (int)a;\n@implementation A\n- (int)f:(int)x {\n}\n@end',
    ['1-1 interface P', '2-2 method a', '3-6 impl A', '4-5 method A › f'],
  ],
  ['Dockerfile', 'FROM a', []],
]

test.each(LANGUAGES)('%s', async (path, text, symbols) => {
  expect(await outline(path, text)).toEqual(symbols)
  // The same text with Windows line ends must give the same names and ranges, so a carriage return
  // may neither stick to a name nor shift a line.
  expect(await outline(path, text.replaceAll('\n', '\r\n'))).toEqual(symbols)
})

// The order counts: both refusals come first, so that the ordinary text after them shows that a
// given up run leaves nothing behind that blocks the next.
test('a text that would never end is given up, and the next one is read', async () => {
  await expect(extractSymbols('a.js', '('.repeat(400_000))).rejects.toThrow('too long')
  // The repeated piece has two characters, which makes this text 800,000 long.
  await expect(extractSymbols('a.cs', 'A<'.repeat(400_000))).rejects.toThrow('too long')
  expect(await outline('a.js', 'function f() {}')).toEqual(['1-1 function f'])
  // All 40,000 openings stand in one line and none is closed. This text is not refused: it gives
  // one symbol, which ends in the line where it began.
  expect(await outline('a.kt', 'fun f() {'.repeat(40_000))).toEqual(['1-1 function f'])
})

test.each([
  [
    'a.ts',
    "import a, { b } from './a'\nexport type { C } from \"c\"\nimport('./d'); require('e'); import './a'",
    './a c ./d e',
  ],
  ['a.py', 'import os.path as p, sys\nfrom .a import b', 'os.path sys .a'],
  ['a.go', 'import x "a/b"\nimport (\n  _ "c"\n)\n"no"', 'a/b c'],
  ['A.java', 'import static a.b.*;\nimportant();', 'a.b.*'],
  ['a.c', '# include <a/b.h>\n#include "c.h"', 'a/b.h c.h'],
  ['a.md', 'import a', ''],
])('imports of %s', (path, text, found) => {
  // Joined in the order found, so order and repeats both count: './a' is imported twice in the
  // TypeScript text and expected once. The Go row ends with a bare "no" after the closing bracket,
  // which must not count, and a Markdown text has no imports at all.
  expect(extractImports(path, text).join(' ')).toBe(found)
})

// The base is compared with the last part of a specifier, be it a path or a dotted name, without
// its query and extension. That is why 'js' does not fit './utils.js'.
test.each([
  ['./utils.js?raw', 'utils', true],
  ['../a/utils', 'utils', true],
  ['app.core.utils', 'utils', true],
  ['./utils.js', 'js', false],
])('%s is an import of %s: %s', (specifier, base, isOne) => {
  expect(specifierTargets(specifier, base)).toBe(isOne)
})

test('the name at a place is the one there, else the next in its line', () => {
  const text = 'a = 1\n  foo(bär)\n'
  expect([1, 4, 6, 7, 11].map((column) => symbolAtPosition(text, 2, column))).toEqual([
    'foo',
    'foo',
    'bär',
    'bär',
    null,
  ])
  // A line past the end is read as an empty one and has no name.
  expect(symbolAtPosition(text, 9, 1)).toBeNull()
})
