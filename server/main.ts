console.log('not started yet')
