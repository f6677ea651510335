import { type Signal, signal } from '@preact/signals';

/** A search with several tabs. Each tab loads its list when the user first opens it. */
export class SearchViewModel<List extends { restart(): unknown }> {
  readonly text: Signal<string>;
  /** The text that was submitted last, to which the results belong. */
  readonly searched = signal('');
  readonly selectedIndex = signal(0);
  readonly #lists: readonly List[];
  /** The lists that were loaded for the submitted text. */
  readonly #loaded = new Set<List>();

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
    this.#loaded.clear();
    this.select(this.selectedIndex.value);
  };

  readonly select = (index: number) => {
    this.selectedIndex.value = index;
    if (this.#loaded.has(this.list)) return;
    this.#loaded.add(this.list);
    void this.list.restart();
  };
}
