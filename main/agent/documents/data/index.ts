import type { ToolExecutor } from '../../toolkit/context.ts'
import { decodeBase64, encodeBase64 } from './tools/base64.ts'
import { csvRead, csvWrite } from './tools/csv.ts'
import { diffFiles } from './tools/diffFiles.ts'
import { hashFile } from './tools/hashFile.ts'
import { regexTest } from './tools/regexTest.ts'
import { colorConvert, urlDecode, urlEncode, uuidGen } from './tools/small.ts'
import { jsonFormat, markdownOutline, textStats } from './tools/texts.ts'

/** Exact answers about texts, figures and files. */
export const dataTools: Record<string, ToolExecutor> = {
  color_convert: colorConvert,
  csv_read: csvRead,
  csv_write: csvWrite,
  decode_base64: decodeBase64,
  diff_files: diffFiles,
  encode_base64: encodeBase64,
  hash_file: hashFile,
  json_format: jsonFormat,
  markdown_outline: markdownOutline,
  regex_test: regexTest,
  text_stats: textStats,
  url_decode: urlDecode,
  url_encode: urlEncode,
  uuid_gen: uuidGen,
}
