import { type Signal, signal } from '@preact/signals';

/** A search with several tabs. Opening a tab also submits the text, so that the results always belong to it. */
export class SearchViewModel<List extends { restart(): unknown }> {
  readonly text: Signal<string>;
  /** The text that was submitted last, to which the results belong. */
  readonly searched = signal('');
  readonly selectedIndex = signal(0);
  readonly #lists: readonly List[];
  /** The text for which each list was loaded. */
  readonly #loaded = new Map<List, string>();

  constructor(text: string, tabs: readonly ((searched: () => string) => List)[]) {
    this.text = signal(text);
    this.#lists = tabs.map((listOf) => listOf(() => this.searched.value));
    this.find();
  }

  get list() {
    return this.#lists[this.selectedIndex.value] as List;
  }

  readonly find = () => {
    this.#loaded.delete(this.list);
    this.select(this.selectedIndex.value);
  };

  readonly select = (index: number) => {
    const text = this.text.value;
    this.searched.value = text;
    this.selectedIndex.value = index;
    if (this.#loaded.get(this.list) === text) return;
    this.#loaded.set(this.list, text);
    void this.list.restart();
  };
}
