import { expect, test } from "vitest"
import { naughtyStrings as strings } from "../testing/naughty-strings"
import { id, TestService } from "../testing/service"

test("the service takes or refuses each naughty string, and never fails", async () => {
  const world = await TestService.start()
  const ann = await world.person("ann")
  await ann.plant("list")
  const projectid = id("list")
  await ann.push([["share", { projectid }]])
  const failed: string[] = []
  for (const [place, text] of strings.entries()) {
    // Past the limits on mails, which would refuse most strings unread.
    world.now += 3_600_000
    const part = encodeURIComponent(text)
    const starred = JSON.stringify({ added: [{ zoomedProject: { projectid: text }, searchQuery: text }] })
    const report = { requester: { name: text, email: text }, subject: text, comment: { body: text } }
    const file = { owner_id: String(ann.id), file_size: "1", file_type: text, file_name: text }
    const ways = {
      name: () => ann.post("/change_name", { name: text }),
      email: () => ann.post("/api/change_email", { email: text }),
      settings: () => ann.post("/change_settings", { theme: text, font: text }),
      star: () => ann.post("/change_settings", { saved_views_json_delta: place % 8 ? text : starred }),
      feature: () => ann.post(`/features/enable/${part}`),
      report: () => ann.postJson("/api/v2/requests.json", { request: report }),
      notify: () => ann.postJson("/push/send", { send_to: [text, String(ann.id)], title: text, body: text }),
      guide: () => ann.get(`/api/g/${part}/${part}/`),
      link: () => ann.get(`/s/${part}/${part}`),
      follow: () => ann.post("/get-share-id", { access_token: text }),
      preview: () => ann.get(`/file-proxy/signed-preview/${ann.id}/${part}/${part}/`),
      restore: () => ann.post(`/trash/restore/${part}`),
      async file() {
        const allowed = await ann.post("/files/get-presigned-post-url", file)
        if (!allowed.ok) return allowed
        const { fields, object_folder: objectFolder } = await allowed.json()
        const body = new FormData()
        for (const name in fields) body.append(name, fields[name])
        body.append("file", new Blob(["x"]), text)
        const stored = await world.service.request(
          new Request("http://localhost/store/upload", { method: "POST", body }),
        )
        if (!stored.ok) return stored
        const metadataPatches = [{ op: "add", path: ["s3File"], value: { isFile: true, objectFolder } }]
        await ann.push([["edit", { projectid, name: text, metadataPatches }]])
        const { url } = await (await ann.get(`/file-proxy/signed-original/${ann.id}/${projectid}/`)).json()
        const download = await ann.get(url)
        expect(await download.text()).toBe("x")
        return download
      },
    }
    for (const [way, send] of Object.entries(ways)) if ((await send()).status >= 500) failed.push(`${way}: ${text}`)
    // The mail names the user and the item, which both are the string by now.
    const shared_email = place % 2 ? text : `guest${place}@example.org`
    await ann
      .push([
        ["add_shared_email", { projectid, shared_email, permission_level: 1, access_token: `Invitation${place}` }],
        ["remove_shared_email", { projectid, shared_email }],
      ])
      .catch(error => expect(error.message).toMatch(/^4\d\d/))
  }
  const headers = world.mails().map(mail => mail.split(/\r?\n\r?\n/)[0])
  await world.close()
  expect([...failed, ...world.log]).toEqual([])
  expect(headers.length).toBeGreaterThan(strings.length)
  expect(headers.filter(lines => /^Bcc:/im.test(lines!))).toEqual([])
})
