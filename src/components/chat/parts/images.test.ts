/*
 * Checks which images collectImages finds in a result, by comparing their captions; one caption
 * thus covers name, pixels and size together.
 */
import { expect, test } from 'vitest'
import { collectImages, imageCaption } from './images.ts'

/**
 * The payload has 8 characters, 2 of them padding: 8 × 3 / 4 − 2 = 4, hence "4B" below.
 */
const PNG = 'data:image/png;base64,iVBORw=='
const captions = (text: string, images?: unknown) => collectImages(text, images, true).map(imageCaption)

// Sizes are rounded twice: 1.5 KB becomes 1536 bytes, and the caption rounds that to 2KB.
test.each<[string, string, unknown, string[]]>([
  ['a data address', '', [PNG], ['image.png · 4B']],
  ['a path in quotes', '', ['"file:///w/a b.JPG"'], ['a b.JPG']],
  ['records, and others', '', [{ path: '/w/a.webp' }, { note: 'x' }, 7, '/w/a.txt'], ['a.webp']],
  [
    'a record as text',
    `{"ok":true,"path":"/w/shot.png","dataUrl":"${PNG}","width":800.4,"height":600,"bytes":2048}`,
    undefined,
    ['shot.png · 800×600 · 2KB'],
  ],
  ['one image named twice', '{"ok":true,"path":"/w/a.png"}', ['/w/a.png'], ['a.png']],
  ['a failed record', '{"ok":false,"path":"/w/a.png"}', undefined, []],
  [
    'a generated image',
    'Image generated → /w/cat.png (1024 × 768, 1.5 KB)',
    undefined,
    ['cat.png · 1024×768 · 2KB'],
  ],
  ['plain text', 'Read /w/cat.png', undefined, []],
])('%s', (_, text, images, found) => {
  expect(captions(text, images)).toEqual(found)
})

// The flag alone decides, even over a valid image.
test('a failed call shows no images', () => {
  expect(collectImages('', [PNG], false)).toEqual([])
})
