/*
 * Offers, for a node that takes media, a menu entry that makes a picture from a chosen file and
 * joins it to that node. `bringPictures` brings the file in, and its `made` callback then places
 * the picture and passes it on to `connectMade`.
 */
import { fileTitle } from '../../../../contract/file-names';
import { connectMade, registerUpstreamNodes } from '../../../editing/connecting/add-node-menus';
import { roomWorkedIn } from '../../../graph/connected';
import { PORT } from '../../../graph/core';
import { graphNodePortTypes } from '../../../graph/node-ports';
import { bringPictures } from './batch';
import { choosePictures } from './choosing';

/** A picture from a file can feed whatever takes pictures. */
export function offerPictureInput(): void {
  registerUpstreamNodes((target, at) => [
    {
      section: 'nodes',
      id: 'image',
      label: target.vdParams?.designMode === 'visual' ? '主体 / 参考图' : '图片输入',
      when: graphNodePortTypes(target, 'in').includes(PORT.MEDIA),
      async run() {
        // Only the first of the chosen files is used; with none, nothing is made.
        const [file] = await choosePictures();
        if (!file) return;
        await bringPictures(
          [{ fileName: file.name, picture: file, label: () => fileTitle(file.name) || '节点输入图' }],
          {
            at: () => at,
            step: '创建上游图片节点',
            failed: '创建上游节点失败：',
            made(picture) {
              // Its port is where the edge was let go.
              picture.x(Math.round(at.x - picture.width()));
              // When `roomWorkedIn` yields an empty value, the picture keeps the room it already
              // has.
              picture.vdRoom = roomWorkedIn(target) || picture.vdRoom;
              connectMade('图片已导入', picture, target);
            },
          },
        );
      },
    },
  ]);
}
