import { Refusal } from '../Refusal';
import { route } from '../router';
import { viewerOf } from './recordings';

/** Returns the avatar of a sample user, a landscape in SVG. Its colours depend on the number. */
const landscape = (number: number) => {
  const hue = (number * 67) % 360;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
<rect width="96" height="96" fill="hsl(${hue} 70% 78%)"/>
<circle cx="${24 + ((number * 13) % 48)}" cy="30" r="12" fill="hsl(${(hue + 40) % 360} 95% 92%)"/>
<path d="M0 70 28 40 52 66 70 48 96 74V96H0Z" fill="hsl(${hue} 45% 48%)"/>
<path d="M0 84Q24 72 48 82T96 80V96H0Z" fill="hsl(${hue} 45% 34%)"/>
</svg>`;
};

export const avatarRoutes = [
  route(
    'GET /stg/v1/avatars/:file',
    {},
    ({ server, params, header }) => {
      if (!viewerOf(server, header('cookie'))) return new Response(null, { status: 401 });
      const number = /^(\d+)\.svg$/.exec(params.file ?? '')?.[1];
      if (!number) throw new Refusal(404, '头像不存在');
      return new Response(landscape(Number(number)), { headers: { 'content-type': 'image/svg+xml' } });
    },
    { isPublic: true },
  ),
];
