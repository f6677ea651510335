import { findPlace } from '../../service/rooms';
import { MemType } from '../../src/api/records/member';
import { Browser } from './Browser';
import { Network } from './Network';
import { SeededRandom } from './SeededRandom';
import type { Simulation } from './Simulation';

/** A client that sends more requests than this repeats some of them endlessly. Even half of that is rare. */
const MAX_REQUESTS_PER_MINUTE = 200;

/** A device of a user, with its network, its browser and the application. */
export class SimulatedDevice {
  /** The name of the device in the log. */
  name: string;
  #loadCount = 0;
  #page;
  #requestTimes: number[] = [];

  constructor(
    private readonly simulation: Simulation,
    readonly machineId: string,
  ) {
    this.name = machineId;
    this.#page = this.#load();
  }

  #load() {
    const { seed, time, service, open } = this.simulation;
    const random = new SeededRandom(seed, this.machineId, this.#loadCount++ || '');
    const network = new Network(time, random);
    const browser = new Browser(network, service.relay, service.httpServer);
    const application = open(browser.globals((...request) => this.#fetchOver(network, ...request)));
    return { network, browser, application };
  }

  get network() {
    return this.#page.network;
  }

  get browser() {
    return this.#page.browser;
  }

  /** The loaded application. Each reload of the page creates a new one. */
  get application() {
    return this.#page.application;
  }

  get time() {
    return this.network.device;
  }

  fetch = (url: string, init?: RequestInit) => this.#fetchOver(this.network, url, init);

  async #fetchOver(network: Network, url: string, init?: RequestInit) {
    this.#checkRequestRate();
    const response = this.simulation.service.fetchOf(this.name, network)(url, init);
    await response.catch(() => {});
    await new Promise<void>(network.device.take);
    return response;
  }

  #checkRequestRate() {
    const { time, log } = this.simulation;
    if (this.#requestTimes.push(time.elapsed()) <= MAX_REQUESTS_PER_MINUTE) return;
    if (time.elapsed() - this.#requestTimes.shift()! > 60_000) return;
    this.#requestTimes = [];
    log.error(`${this.name} asks the service ${MAX_REQUESTS_PER_MINUTE} times a minute`);
  }

  /** Starts the loaded application, in which `account` is signed in. */
  start(account: object) {
    const { log } = this.simulation;
    this.application.start(account, this.machineId, this.time, (_, module, text) =>
      log.write(`      ${this.name} · ${module}: ${text}`),
    );
  }

  /** Closes the page and loads it again. With `isKilled`, the page gets no event before. */
  reload(isKilled: boolean) {
    this.browser.closePage(isKilled);
    this.#page = this.#load();
  }

  /** The member on this device, and their room, as the service has them. */
  get place() {
    const { store } = this.simulation.service.server;
    const [memid] = [...store.presence].find(([, { machine }]) => machine === this.machineId) ?? [];
    return memid === undefined ? undefined : findPlace(store, memid);
  }

  /** `place` as a text for the log. */
  get location() {
    const { place } = this;
    if (!place) return 'nowhere';
    const isWaiting = place.member.mem_type === MemType.waiting;
    return `${isWaiting ? 'in the waiting room of' : 'in'} ${place.room.theme} ${place.room.uuid.slice(0, 4)}`;
  }
}
