/**
 * All pages of a browser share its made-up camera, at the size with which the first of them has opened it. So each
 * draws its own here; names, permission and refusals stay the browser's.
 */
const canvas = document.createElement('canvas');
canvas.width = 960;
canvas.height = 540;
const context = canvas.getContext('2d')!;
let picture = 0;
setInterval(() => {
  context.fillStyle = `hsl(${picture * 7} 50% 50%)`;
  context.fillRect((picture * 60) % canvas.width, 0, 240, canvas.height);
  picture++;
}, 100);

const { getUserMedia } = MediaDevices.prototype;
MediaDevices.prototype.getUserMedia = async function (constraints) {
  const stream = await getUserMedia.call(this, constraints);
  for (const camera of stream.getVideoTracks()) {
    const { label } = camera;
    const settings = camera.getSettings();
    camera.stop();
    const drawn = canvas.captureStream().getVideoTracks()[0]!;
    Object.defineProperties(drawn, { label: { value: label }, getSettings: { value: () => settings } });
    stream.removeTrack(camera);
    stream.addTrack(drawn);
  }
  return stream;
};
