import { expect, test } from 'vitest'
import { CORE_DEFS } from '../../../shared/tools/catalogue/index.ts'
import { offeredToolDefs } from './definitions.ts'
import { EXECUTORS } from './executors.ts'

test('a run offers the tools that can be run', () => {
  const offered = offeredToolDefs([], 'full').map(({ name }) => name)
  expect(offered).toContain('read_file')
  expect(offered.filter((name) => !EXECUTORS[name])).toEqual([])
})

test('every executor has its definition', () => {
  const names = new Set([...CORE_DEFS.map(({ name }) => name), 'preview_open'])
  expect(Object.keys(EXECUTORS).filter((name) => !names.has(name))).toEqual([])
})

/** In the catalogue, but not to be called yet. Whoever builds one takes its name out. */
const TO_COME = [
  'make_document pdf_make pptx_make docx_make xlsx_make export_project pdf_read',
  'notebook_read notebook_edit_cell notebook_run csv_read csv_write json_format markdown_outline',
  'hash_file uuid_gen encode_base64 decode_base64 url_encode url_decode regex_test text_stats diff_files',
  'color_convert',
]

test('every other tool of the catalogue can be called', () => {
  const missing = CORE_DEFS.map(({ name }) => name).filter((name) => !(name in EXECUTORS))
  expect(missing.sort()).toEqual(TO_COME.join(' ').split(/\s+/).filter(Boolean).sort())
})
