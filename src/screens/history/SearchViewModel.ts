import { type Signal, signal } from '@preact/signals';

/** A search with several tabs, each with a list of its own that is asked for when people get there. */
export class SearchViewModel<List extends { restart(): unknown }> {
  /** What stands in the field. */
  readonly text: Signal<string>;
  /** What was submitted last: all that is shown belongs to it. */
  readonly searched = signal('');
  readonly selectedIndex = signal(0);
  readonly #lists: readonly List[];
  /** Those that were asked for what was submitted last. */
  readonly #asked = new Set<List>();

  constructor(text: string, tabs: readonly ((searched: () => string) => List)[]) {
    this.text = signal(text);
    this.#lists = tabs.map((listOf) => listOf(() => this.searched.value));
    this.find();
  }

  get list() {
    return this.#lists[this.selectedIndex.value] as List;
  }

  readonly find = () => {
    this.searched.value = this.text.value;
    this.#asked.clear();
    this.select(this.selectedIndex.value);
  };

  readonly select = (index: number) => {
    this.selectedIndex.value = index;
    if (this.#asked.has(this.list)) return;
    this.#asked.add(this.list);
    void this.list.restart();
  };
}
