import type { ToolExecutor } from '../toolkit/context.ts'
import { browserTools } from './browser/index.ts'
import { downloadFile } from './download/downloadFile.ts'
import { webDownload } from './download/webDownload.ts'
import { httpRequest } from './httpRequest.ts'
import { imageSearch } from './imageSearch.ts'
import { previewTools } from './preview/index.ts'
import { webFetch } from './webFetch.ts'
import { searchWeb, webSearch } from './webSearch.ts'

/** What the agent does on the web. */
export const webTools: Record<string, ToolExecutor> = {
  ...browserTools,
  ...previewTools,
  web_fetch: webFetch,
  web_search: webSearch,
  search_web: searchWeb,
  image_search: imageSearch,
  http_request: httpRequest,
  download_file: downloadFile,
  web_download: webDownload,
}
