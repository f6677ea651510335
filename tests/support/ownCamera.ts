/*
 * Replaces the fake camera of the browser with a canvas for each page. Otherwise all pages would share one camera, in
 * the size that the first page has requested. Labels, permissions and errors remain those of the browser.
 */
const canvas = document.createElement('canvas');
canvas.width = 960;
canvas.height = 540;
const context = canvas.getContext('2d')!;
let frame = 0;
setInterval(() => {
  context.fillStyle = `hsl(${frame * 7} 50% 50%)`;
  context.fillRect((frame * 60) % canvas.width, 0, 240, canvas.height);
  frame++;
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
