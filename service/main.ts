import { startService } from './Service';
import { parseVariants, variantDescriptions } from './variants';

const dev = process.argv.includes('--dev');
const requestedPort = process.env.PORT;
const port = Number(requestedPort ?? 8080);
const variants = parseVariants(process.env.VARIANTS);
const publicUrl = process.env.PUBLIC_URL?.replace(/\/+$/, '');
const start = (port: number) => startService({ port, variants, publicUrl, log: console.log });
const service = await start(dev ? 0 : port).catch((error) => {
  if (error.code !== 'EADDRINUSE') throw error;
  if (!requestedPort) return start(0);
  console.error(`Port ${port} is taken already.`);
  process.exit(1);
});
let url = service.url;

if (dev) {
  const { createServer } = await import('vite');
  const { port: servicePort } = service;
  const servicePaths = '^/(sso|cc|zc|psc|mtc|mta|khm|stg|stm|mwbv|yinsi|webmeeting|wss|sfu|dev)(/|\\?|$)';
  const vite = await createServer({
    server: {
      port,
      strictPort: Boolean(requestedPort),
      proxy: { [servicePaths]: { target: `http://localhost:${servicePort}`, ws: true } },
    },
  });
  await vite.listen();
  url = vite.resolvedUrls?.local[0]?.replace(/\/$/, '') ?? url;
}

for (const variant of variants) console.log(`Variant: ${variantDescriptions[variant]}`);
console.log(`
Tarsel云会议   ${url}/

Sample users   13800000001 (张三) to 13800000012, password meeting_1
Meetings       10000001, and 10000002 with password 123456

Try first      ${url}/?as=1 and ${url}/?as=2 in two windows are 张三 and 李四, signed in:
               both join 10000001. ?device=phone, pad or tv and ?theme=dark change the look.
`);
