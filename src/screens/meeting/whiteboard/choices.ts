import { type Signal, signal } from '@preact/signals';
import {
  ArrowUpRight,
  Circle,
  Eraser,
  type IconNode,
  MousePointer2,
  MoveDiagonal,
  MoveUpRight,
  Pencil,
  Slash,
  Square,
  Sun,
  Triangle,
  Type,
} from 'lucide';

const filled = (icon: IconNode, opacity = 1): IconNode =>
  icon.map(([tag, shape]) => [tag, { ...shape, fill: 'currentColor', 'fill-opacity': opacity }]);
const translucent = (icon: IconNode) => filled(icon, 0.4);
const ellipse: IconNode = [['ellipse', { cx: 12, cy: 12, rx: 10, ry: 6 }]];

/** The keys are the names in the host app's toolbar, `pageName` is the name in the whiteboard's page. */
export const drawingTools = {
  rectangle: { pageName: 'rectangle', label: '矩形', icon: Square },
  triangle: { pageName: 'triangle', label: '三角形', icon: Triangle },
  trianglefFiller: { pageName: 'triangle-fille', label: '实心三角形', icon: filled(Triangle) },
  triangleOpacity: { pageName: 'triangle-opacity', label: '半透明三角形', icon: translucent(Triangle) },
  circle: { pageName: 'circle', label: '圆形', icon: Circle },
  circleFiller: { pageName: 'circle-filler', label: '实心圆形', icon: filled(Circle) },
  circleOpacity: { pageName: 'circle-opacity', label: '半透明圆形', icon: translucent(Circle) },
  ellipse: { pageName: 'ellipse', label: '椭圆', icon: ellipse },
  line: { pageName: 'line', label: '直线', icon: Slash },
  pointer: { pageName: 'pointer', label: '指针', icon: ArrowUpRight },
  arrow: { pageName: 'arrow', label: '箭头', icon: MoveUpRight },
  dot: { pageName: 'dot', label: '激光笔', icon: Sun },
  text: { pageName: 'text', label: '文字', icon: Type },
  pencil: { pageName: 'pencil', label: '铅笔', icon: Pencil },
  select: { pageName: 'select', label: '选择', icon: MousePointer2 },
  eraser: { pageName: 'eraser', label: '橡皮擦', icon: Eraser },
  rectFiller: { pageName: 'rect-filler', label: '实心矩形', icon: filled(Square) },
  rectOpacity: { pageName: 'rect-opacity', label: '半透明矩形', icon: translucent(Square) },
  doubleArrow: { pageName: 'double-arrow', label: '双向箭头', icon: MoveDiagonal },
} as const;

export const penColors = {
  color_red: { colour: 'rgba(255,0,0,1)', label: '红色' },
  color_yellow: { colour: 'rgba(255,255,0,1)', label: '黄色' },
  color_green: { colour: 'rgba(0,207,83,1)', label: '绿色' },
  color_blue: { colour: 'rgba(82,150,255,1)', label: '蓝色' },
  color_white: { colour: 'rgba(255,255,255,1)', label: '白色' },
  color_black: { colour: 'rgba(0,0,0,1)', label: '黑色' },
} as const;

export const penWidths = {
  width_1: { strokeWidth: 2, label: '极细' },
  width_2: { strokeWidth: 6, label: '细' },
  width_3: { strokeWidth: 10, label: '中等' },
  width_4: { strokeWidth: 14, label: '粗' },
  width_5: { strokeWidth: 18, label: '极粗' },
} as const;

/** In the order of the codes "0", "1" and "2" with which a whiteboard is opened. */
export const bgColors = {
  bg_color_white: { colour: '#ffffff', label: '白色' },
  bg_color_black: { colour: '#000000', label: '黑色' },
  bg_color_green: { colour: '#235A4A', label: '绿色' },
} as const;

export type DrawingTool = keyof typeof drawingTools;
/** A tool or an action of the toolbar. */
export type DrawingToolType = DrawingTool | 'clear' | 'save';
export type ToolPenColor = keyof typeof penColors;
export type ToolPenWidth = keyof typeof penWidths;
export type ToolBgColor = keyof typeof bgColors;

export const keysOf = <Table extends object>(table: Table) => Object.keys(table) as (keyof Table)[];
/** Returns `name` if it is a key of the table, for names from the host app. */
export const asKeyOf = <Table extends object>(table: Table, name: unknown) =>
  keysOf(table).find((one) => one === name);

/** A setting of the toolbar. Each choice is sent to the page, even if the value is the same. */
export class ToolSetting<Name extends string> {
  readonly #name: Signal<Name>;

  constructor(
    initial: Name,
    private readonly setOnPage: (name: Name) => void,
  ) {
    this.#name = signal(initial);
  }

  get value() {
    return this.#name.value;
  }

  pick(name: Name) {
    this.#name.value = name;
    this.sendToPage();
  }

  sendToPage() {
    this.setOnPage(this.#name.peek());
  }
}
