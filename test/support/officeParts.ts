import { execFileSync } from 'node:child_process'

const READ = `
import json, sys, zipfile
archive = zipfile.ZipFile(sys.argv[1])
print(json.dumps({name: archive.read(name).decode() for name in archive.namelist()}))`

/** What stands in a Word, Excel or PowerPoint file: each part's XML by its name. */
export const officeParts = (file: string): Record<string, string> =>
  JSON.parse(execFileSync('python3', ['-c', READ, file], { encoding: 'utf8', maxBuffer: 64 * 1024 * 1024 }))
