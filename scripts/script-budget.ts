import { gzipSync } from 'node:zlib';
import type { Plugin } from 'vite';

interface Budget {
  until: string;
  /** The pages opened until then, by the name of their file. */
  pages: string[];
  kilobytes: number;
}

/** Prints how much compressed script is loaded until some pages stand, and fails the build above the limit. */
export const scriptBudget = (budgets: Budget[]): Plugin => ({
  name: 'script-budget',
  apply: 'build',
  generateBundle(_, bundle) {
    const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
    const sizes = new Map(chunks.map(({ fileName, code }) => [fileName, gzipSync(code).length / 1000]));
    for (const { until, pages, kilobytes } of budgets) {
      const loaded = new Set<string>();
      const load = (fileName: string) => {
        if (loaded.has(fileName)) return;
        loaded.add(fileName);
        for (const next of chunks.find((chunk) => chunk.fileName === fileName)?.imports ?? []) load(next);
      };
      for (const chunk of chunks) if (chunk.isEntry || pages.includes(chunk.name)) load(chunk.fileName);
      const size = [...loaded].reduce((sum, fileName) => sum + (sizes.get(fileName) ?? 0), 0);
      const line = `script until ${until}: ${size.toFixed(1)} KB of ${kilobytes} KB`;
      if (size > kilobytes)
        this.error(
          `${line}\n${[...loaded].map((name) => `${name} ${sizes.get(name)?.toFixed(1)}`).join('\n')}`,
        );
      else this.info(line);
    }
  },
});
