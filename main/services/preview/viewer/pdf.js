/*
 * Draws a PDF, each page as it comes into view. The browser's own viewer would do it better, but refuses to in a frame
 * that is held back from leading the whole window elsewhere.
 */

const MARGIN = '600px'

const { raw, library } = JSON.parse(document.getElementById('file')?.textContent ?? '{}')
const stage = /** @type {HTMLElement} */ (document.getElementById('stage'))

/** @typedef {import('pdfjs-dist').PDFDocumentProxy} Pdf */

async function showPdf() {
  const { getDocument, GlobalWorkerOptions } = await import(/* @vite-ignore */ `${library}pdf.mjs`)
  GlobalWorkerOptions.workerSrc = `${library}pdf.worker.mjs`
  /** @type {Pdf} */
  const pdf = await getDocument({ url: raw, isEvalSupported: false }).promise
  const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 })

  const pages = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const canvas = /** @type {HTMLCanvasElement} */ (target)
        // A long document would otherwise keep every page that was ever seen.
        if (isIntersecting) void draw(pdf, canvas).catch(fail)
        else canvas.width = 0
      }
    },
    { rootMargin: MARGIN },
  )
  stage.replaceChildren()
  for (let number = 1; number <= pdf.numPages; number++) {
    const canvas = document.createElement('canvas')
    canvas.dataset.page = String(number)
    canvas.style.aspectRatio = `${width} / ${height}`
    canvas.setAttribute('role', 'img')
    canvas.setAttribute('aria-label', `Page ${number} of ${pdf.numPages}`)
    stage.append(canvas)
    pages.observe(canvas)
  }
}

/** @param {Pdf} pdf @param {HTMLCanvasElement} canvas */
async function draw(pdf, canvas) {
  const page = await pdf.getPage(Number(canvas.dataset.page))
  const { width, height } = page.getViewport({ scale: 1 })
  canvas.style.aspectRatio = `${width} / ${height}`
  const viewport = page.getViewport({ scale: (canvas.clientWidth * devicePixelRatio) / width })
  canvas.width = viewport.width
  canvas.height = viewport.height
  const canvasContext = canvas.getContext('2d')
  if (canvasContext) await page.render({ canvasContext, viewport }).promise
}

/** @param {unknown} error */
function fail(error) {
  stage.textContent = `Could not load the file: ${error instanceof Error ? error.message : error}`
}

showPdf().catch(fail)
