/*
 * Serves the pages and scripts that a browser opens directly, all of them through public routes.
 * The whiteboard files are read from disk and its scripts are translated or bundled on each
 * request, so an edited file takes effect without a separate build.
 */
import { readFile } from 'node:fs/promises';
import { text } from '../input';
import { Refusal } from '../Refusal';
import { route } from '../router';

const htmlResponse = (html: string) =>
  new Response(html, { headers: { 'content-type': 'text/html; charset=utf-8' } });
const scriptResponse = (code: string) =>
  new Response(code, { headers: { 'content-type': 'text/javascript; charset=utf-8' } });
/**
 * The path is relative to this module, not to the working directory. Any failure to read becomes a
 * refusal with 404.
 */
const readWhiteboardFile = (file: string) =>
  readFile(new URL(`../whiteboard/${file}`, import.meta.url), 'utf8').catch(() => {
    throw new Refusal(404, '没有这个页面');
  });

const PRIVACY_PAGE = `<!doctype html><html lang="zh-CN"><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>隐私政策</title>
<body style="font: 16px/1.8 sans-serif; max-width: 40em; margin: 2em auto; padding: 0 1em">
<h1>隐私政策</h1>
<p>这是本机会议服务的示例页面。服务只在这台电脑上运行，数据只保存在内存中，停止服务后即被清除。</p>
<p>会议中的声音和画面只在参会人之间转发，不会被保存或上传。</p>`;

/** Web pages for browsers. */
export const webPageRoutes = [
  route('GET /yinsi/index/index.html', {}, () => htmlResponse(PRIVACY_PAGE), { isPublic: true }),

  // the page behind the link of an invitation
  route(
    'GET /webmeeting',
    { uuid: text },
    ({ server, input }) => Response.redirect(`${server.url}/?arg=${encodeURIComponent(input.uuid)}`),
    { isPublic: true },
  ),

  route('GET /mwbv', {}, async () => htmlResponse(await readWhiteboardFile('index.html')), {
    isPublic: true,
  }),
  // the script that the build of the application creates
  route(
    'GET /mwbv/board-bridge.js',
    {},
    async () => {
      // Imported only on request, so that starting the service doesn't load the bundler.
      const { bundleBridge } = await import('../../scripts/board-bridge');
      return scriptResponse(await bundleBridge());
    },
    { isPublic: true },
  ),
  route(
    'GET /mwbv/:script',
    {},
    async ({ params: { script = '' } }) => {
      // Removing dots and slashes keeps the path directly in the whiteboard folder. Scripts are
      // therefore requested without an extension: `draw` reads `draw.ts`, but `draw.js` would look
      // for `drawjs.ts`.
      const file = `${script.replace(/\W/g, '')}.ts`;
      const { transformWithOxc } = await import('vite');
      const { code } = await transformWithOxc(await readWhiteboardFile(file), file);
      return scriptResponse(code);
    },
    { isPublic: true },
  ),
];
