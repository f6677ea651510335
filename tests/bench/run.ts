import { readdirSync } from 'node:fs';

/** A result of a benchmark. */
export interface Figure {
  name: string;
  value: string;
}

const selected = process.argv.slice(2);
const areas = readdirSync(new URL('.', import.meta.url))
  .map((file) => file.replace(/\.ts$/, ''))
  .filter((area) => area !== 'run' && (!selected.length || selected.includes(area)));

for (const area of areas) {
  const { bench } = (await import(`./${area}.ts`)) as { bench: () => Promise<Figure[]> };
  for (const { name, value } of await bench()) console.log(`${area}: ${name}: ${value}`);
}
process.exit();
