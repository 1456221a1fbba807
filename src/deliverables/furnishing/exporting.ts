import { say } from '../../canvas/stage/say';
import { failureText } from '../../contract/plain';
import { request } from '../../desktop/seam';
import { SOFT_TITLE, type SoftConfig, type SoftItem, softItemStatus } from './items';

const COLUMNS: readonly [header: string, value: (item: SoftItem, place: number) => string | number][] = [
  ['序号', (_, place) => place + 1],
  ['名称', ({ name }) => name],
  ['类别', ({ category }) => category],
  ['品牌', ({ brand }) => brand],
  ['数量', ({ qty }) => qty || 1],
  ['单价', ({ price }) => price || ''],
  ['材质', ({ material }) => material],
  ['颜色', ({ color }) => color],
  ['确认状态', (item) => softItemStatus(item).label],
  ['链接', ({ link }) => link],
  ['商品图', ({ productImage, productImageRemote }) => productImage || productImageRemote],
];

/** Without it, table programs take the text for one in the system's old encoding. */
const BYTE_ORDER_MARK = '\ufeff';

/** Table programs would take these for the beginning of a formula, some also as Chinese keyboards write them. */
const FORMULA = /^[=+\-@＝＋－＠\t\r\n]/;

/** The list as a table, a line a piece. */
export function softCSV(items: readonly SoftItem[]): string {
  const rows = items.map((item, place) => COLUMNS.map(([, value]) => cell(value(item, place))).join(','));
  return BYTE_ORDER_MARK + [COLUMNS.map(([header]) => header).join(','), ...rows].join('\n');
}

/** Saves a list where the user wants it. */
export async function exportSoftList(list: SoftConfig, extension: 'csv' | 'json'): Promise<void> {
  const text = extension === 'csv' ? softCSV(list.items) : JSON.stringify(list, null, 2);
  try {
    const path = await request('export:list', { text, title: list.title || SOFT_TITLE, extension });
    if (path) say(`已导出清单：${path}`);
  } catch (failure) {
    say(`清单导出失败：${failureText(failure)}`, true);
  }
}

function cell(value: string | number): string {
  const text = typeof value === 'string' && FORMULA.test(value) ? `'${value}` : String(value);
  return `"${text.replaceAll('"', '""')}"`;
}
